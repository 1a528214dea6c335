/*
 * Runs the database measurement in a real browser, on an empty page under the service's own
 * address. Worker and page are answered from here, so both routes must be laid before the page
 * opens. The figures come back from the page and are reported one by one.
 */
import { PAGE_HEADERS } from "../../service/pages";
import { report } from "../report";
import type * as DatabasePage from "./databasePage";
import { bundle, onStage } from "./stage";

/** On the page. */
declare const database: typeof DatabasePage;

/** The app's queries in a browser, beside the same statements without the app's code. */
export function main() {
  return onStage(async ({ service, phone }) => {
    const page = await phone("database");
    const answer = (contentType: string, body: string) => ({ headers: PAGE_HEADERS, contentType, body });
    const worker = await bundle("src/platform/databaseWorker.web.ts");
    await page.route("**/databaseWorker", (route) => route.fulfill(answer("text/javascript", worker)));
    await page.route("**/empty", (route) => route.fulfill(answer("text/html", "")));
    await page.goto(`${service.url}/empty`);
    // The second argument is the global name under which the page finds the bundle.
    await page.addScriptTag({ content: await bundle("bench/browser/databasePage.ts", "database") });
    for (const figure of await page.evaluate(() => database.measure())) report(figure);
  });
}
