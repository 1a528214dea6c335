// Before the tests in the browser, also when one is run by itself: they need a browser and a build that is current.
import { findBrowser } from "../../scripts/browser.mjs";
import { buildWeb } from "../../scripts/buildWeb.mjs";

export default async function setup() {
  process.env.CHROME = await findBrowser();
  await buildWeb();
}
