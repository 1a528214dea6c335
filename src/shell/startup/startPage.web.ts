import { WEB_ORIGIN } from "../../foundation/config";
import { setLanguage, t } from "../../foundation/i18n";
import { fetchSpanish } from "../../foundation/spanish";
import { startDatabases } from "../../platform/database.web";
import { loadFiles } from "../../platform/fileStore.web";
import { reloadWhenOutdated } from "../../platform/outdatedPage.web";
import { fetchPartsAhead, waitForParts } from "../../platform/partsAhead.web";
import { ignoreStrayClicks } from "../../platform/strayClicks.web";
import { toast } from "../../ui/toast";

const PARTS_AHEAD_AFTER_MS = 10_000;

/** A page's storage opens in its own time. Then everything starts in the same order as on the phone. */
export async function startPage() {
  // The chosen language lies in the database, which isn't open yet.
  if (navigator.language.startsWith("es")) {
    await fetchSpanish();
    setLanguage("es");
  }
  if (!window.isSecureContext) {
    // Without storage, keys and shared memory there is nothing to start.
    showNotice(t("This address only works in the phone app. Browsers need one that begins with https://."));
    return;
  }
  ignoreStrayClicks();
  reloadWhenOutdated();
  waitForParts(sayOffline);
  const startup = import("./pageStartup"); // most of the code comes while the storage opens
  let notice: HTMLElement | undefined;
  await startDatabases(() => {
    notice = showNotice(t("Tolvex is open in another tab. It continues here when you close that one."));
  });
  notice?.remove();
  const [{ startUpPage }] = await Promise.all([startup, loadFiles(), followLink()]);
  await startUpPage();
  setTimeout(() => fetchPartsAhead().catch(() => {}), PARTS_AHEAD_AFTER_MS); // else each comes when it is needed
}

/** With nothing that is fetched for it: that would be waited for, too. */
function sayOffline() {
  toast(t("Could not reach the server. Check your connection."), "error");
}

/** Below the mark, while the app is not there. */
function showNotice(text: string) {
  const notice = document.createElement("p");
  notice.className = "notice";
  notice.textContent = text;
  document.body.append(notice);
  return notice;
}

/** On phones the router has links to groups and calls translated. A page does that with its own address. */
async function followLink() {
  const { pathname, hash } = window.location;
  if (!hash) return;
  const { redirectSystemPath } = await import("../../links/deepLinks");
  const link = WEB_ORIGIN + pathname + hash;
  const path = redirectSystemPath({ path: link });
  if (path !== link) window.history.replaceState(null, "", path);
}
