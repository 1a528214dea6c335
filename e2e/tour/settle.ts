import type { Page, Request } from "playwright-core";

const STEP_MS = 60;
const LONGEST_MS = 3000;

const requests = new WeakMap<Page, Set<Request>>();

/** Notes from now on what the page waits for. */
export function watchRequests(page: Page) {
  const running = new Set<Request>();
  requests.set(page, running);
  page.on("request", (request) => running.add(request));
  page.on("requestfinished", (request) => running.delete(request));
  page.on("requestfailed", (request) => running.delete(request));
}

/** Until a tap or a change of window or letters has had its effect, with what had to be loaded for it. */
export async function settle(page: Page) {
  let before = "";
  for (let waited = 0; waited < LONGEST_MS; waited += STEP_MS) {
    await page.waitForTimeout(STEP_MS);
    const now = await page.evaluate(() => `${location.href} ${document.querySelectorAll("*").length}`);
    if (now === before && !requests.get(page)?.size) return;
    before = now;
  }
}
