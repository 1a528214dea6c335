/*
 * Measures a list of a thousand chats: how soon its first row stands after a reload, how many rows
 * one new message draws again, and how evenly it scrolls. The friend comes online after the
 * reloads, so that nothing from there disturbs them.
 */
import type { Page } from "playwright-core";
import { signIn } from "../../e2e/testing/signIn";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { friendOnline, onStage, partOf, type Stage, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

const CHATS = 1000;
const ROUNDS = 5;

/** The list of somebody with a thousand chats, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    const { service, phone } = stage;
    // Three messages in a chat make "Message 3" the newest, and that is the text by which firstRow
    // knows that the list is there.
    service.controls?.seed({ people: CHATS / 2, chats: CHATS, messages: 3 });
    const page = await phone("lister");
    await signIn(page, service.url, "p001");
    await firstRow(page).waitFor();
    await page.waitForTimeout(5000);
    await slowDown(page);

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.reload();
      await firstRow(page).waitFor();
      // The page's clock starts again at zero with each reload, so its reading is the time since
      // the app began to open.
      openings.push(await page.evaluate(() => performance.now()));
      await page.waitForTimeout(3000);
    }
    report({ name: "first of 1,000 chats after opening the app", ms: partOf(openings, 0.5), limitMs: 2000 });

    const rows = await rowsDrawnForOneMessage(stage, page);
    console.log(`${"rows drawn when one of 1,000 chats changes".padEnd(48)}${String(rows).padStart(9)}`);
    report({
      name: "frame gap, 95 of 100, scrolling 1,000 chats",
      ...(await scrollingGaps(page)),
      goal: 1.2,
    });
  });
}

function firstRow(page: Page) {
  return page.getByText("Message 3").first();
}

async function rowsDrawnForOneMessage(stage: Stage, page: Page): Promise<number> {
  const { friend, chatId } = await friendOnline(stage);
  await page.waitForTimeout(1000); // the friend comes online

  // Read after the friend has come online, so that rows drawn for that are not put down to the
  // message.
  const before = await page.evaluate(() => probes.timesWorded());
  friend.say(chatId, "Anybody there?");
  await page.getByText("Anybody there?").first().waitFor();
  await page.waitForTimeout(1000);
  return (await page.evaluate(() => probes.timesWorded())) - before;
}
