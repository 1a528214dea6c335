import { report } from "../report";
import { phoneWithMessages } from "./chat";
import type * as PageProbes from "./pageProbes";
import { onStage, partOf, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

const MESSAGES = 20_000;
const ROUNDS = 5;

/** The year of a busy chat, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    // The messages are of the last two weeks, which have to lie in this year.
    const yearEndsAt = new Date(new Date().getFullYear() + 1, 0, 1).getTime();
    stage.service.controls?.clock(yearEndsAt - Date.now());
    const page = await phoneWithMessages(stage, MESSAGES);
    const details = `${page.url().split("?")[0]}/info`;
    const row = page.getByRole("button", { name: /Wrapped/ });
    await slowDown(page);

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.goto(details); // people look once, so nothing is warm
      await row.waitFor();
      await page.waitForTimeout(5000);
      const opening = page.evaluate(() =>
        probes.msFromNext("pointerup", () => !!document.body.textContent?.includes("messages since")),
      );
      await row.click();
      openings.push(await opening);
    }
    const name = `the year of ${MESSAGES} messages, from the tap on`;
    report({ name, ms: partOf(openings, 0.5), limitMs: 1000 });
  });
}
