import type { Page } from "playwright-core";

const MOST_WORDS = 2000;
const MOST_REQUESTS = 15;
/** A page that stands still answers nothing. */
const PATIENCE_MS = 5000;

/** The last answers of the service, by page. */
const answers = new Map<Page, string[]>();

export function follow(page: Page) {
  const last: string[] = [];
  answers.set(page, last);
  page.on("close", () => answers.delete(page));
  page.on("requestfinished", async (request) => {
    const { pathname } = new URL(request.url());
    if (!pathname.startsWith("/v1/")) return;
    const status = (await request.response().catch(() => null))?.status();
    last.push(`${new Date().toISOString()} ${status} for ${request.method()} ${pathname}`);
    last.splice(0, last.length - MOST_REQUESTS);
  });
}

/** For whoever must find out why a test fails. */
export async function describePages(): Promise<string> {
  const pages = [...answers].map(async ([page, last]) => {
    const words = await page.locator("body").innerText({ timeout: PATIENCE_MS }).catch(String);
    return [page.url(), words.replace(/\s+/g, " ").slice(0, MOST_WORDS), ...last].join("\n  ");
  });
  return (await Promise.all(pages)).join("\n");
}
