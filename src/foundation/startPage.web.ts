import { startDatabases } from "../platform/database.web";

/** A page's storage opens in its own time. Then everything starts in the same order as on the phone. */
export async function startPage() {
  const notice = document.createElement("p");
  await startDatabases(() => {
    notice.textContent = "Tolvex is open in another tab. It continues here when you close that one.";
    notice.style.cssText = "font: 16px system-ui; text-align: center; margin: 40vh 24px 0";
    document.body.append(notice);
  });
  notice.remove();
  const { startUp } = await import("./startup");
  startUp();
}
