import { startDatabases } from "../platform/database.web";
import { loadFiles } from "../platform/fileStore.web";
import { setLanguage, t } from "./i18n";

/** A page's storage opens in its own time. Then everything starts in the same order as on the phone. */
export async function startPage() {
  const notice = document.createElement("p");
  await startDatabases(() => {
    // The chosen language lies in the database that the other tab holds.
    setLanguage(navigator.language.startsWith("es") ? "es" : "en");
    notice.textContent = t("Tolvex is open in another tab. It continues here when you close that one.");
    notice.style.cssText = "font: 16px system-ui; text-align: center; margin: 40vh 24px 0";
    document.body.append(notice);
  });
  notice.remove();
  const [{ startUp }] = await Promise.all([import("./startup"), loadFiles()]);
  startUp();
}
