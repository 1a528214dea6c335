import type { Page } from "playwright-core";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { onStage, partOf, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

const ROUNDS = 3;
const FIRST_WORDS = "I have an invite code";

/** From the address to the first words: for somebody who was never here, and on the next visit. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    for (const { on, slowness, limits } of [
      { on: "a computer", slowness: 1, limits: [1000, 500] },
      { on: "a quarter of it", slowness: 4, limits: [3000, 1500] },
    ]) {
      const times: number[][] = [[], []];
      for (let round = 0; round < ROUNDS; round++) {
        const page = await phone(`newcomer-${slowness}-${round}`);
        await slowDown(page, slowness);
        times[0].push(await msToWords(page, service.url));
        await page.waitForTimeout(3000 * slowness); // what comes after the first words ends first
        times[1].push(await msToWords(page, service.url));
        await page.context().close();
      }
      report({ name: `first visit, ${on}`, ms: partOf(times[0], 0.5), limitMs: limits[0] });
      report({ name: `next visit, ${on}`, ms: partOf(times[1], 0.5), limitMs: limits[1] });
    }
  });
}

async function msToWords(page: Page, address: string): Promise<number> {
  await page.goto(address, { waitUntil: "commit" });
  return page.evaluate((words) => probes.msToText(words), FIRST_WORDS);
}
