import "./startPage.css";
import { startDatabases } from "../platform/database.web";
import { loadFiles } from "../platform/fileStore.web";
import { ignoreReleasesElsewhere } from "../platform/heldTouches.web";
import { ignoreClicksAfterDrags } from "../platform/mouseDrags.web";
import { reloadWhenOutdated } from "../platform/outdatedPage.web";
import { fetchPartsAhead } from "../platform/partsAhead.web";
import { WEB_ORIGIN } from "./config";
import { setLanguage, t } from "./i18n";

const PARTS_AHEAD_AFTER_MS = 10_000;

/** A page's storage opens in its own time. Then everything starts in the same order as on the phone. */
export async function startPage() {
  ignoreClicksAfterDrags();
  ignoreReleasesElsewhere();
  reloadWhenOutdated();
  const startup = import("./startup"); // most of the code comes while the storage opens
  const notice = document.createElement("p");
  await startDatabases(() => {
    // The chosen language lies in the database that the other tab holds.
    setLanguage(navigator.language.startsWith("es") ? "es" : "en");
    notice.textContent = t("Tolvex is open in another tab. It continues here when you close that one.");
    notice.style.cssText = "font: 16px system-ui; text-align: center; margin: 40vh 24px 0";
    document.body.append(notice);
  });
  notice.remove();
  const [{ startUp }] = await Promise.all([startup, loadFiles(), followLink()]);
  startUp();
  setTimeout(() => fetchPartsAhead().catch(() => {}), PARTS_AHEAD_AFTER_MS); // else each comes when it is needed
}

/** On phones the router has links to groups and calls translated. A page does that with its own address. */
async function followLink() {
  const { pathname, hash } = window.location;
  if (!hash) return;
  const { redirectSystemPath } = await import("../links/deepLinks");
  const link = WEB_ORIGIN + pathname + hash;
  const path = redirectSystemPath({ path: link });
  if (path !== link) window.history.replaceState(null, "", path);
}
