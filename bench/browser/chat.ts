/*
 * Measures a chat of 100,000 messages: opening it, a message coming in, typing, and scrolling up.
 * The preparation leaves the page inside the open chat, which the first round of openings relies
 * on when it goes back. Timers in the page are started before the tap or message they time and
 * awaited afterwards.
 */
import type { Page } from "playwright-core";
import { signIn } from "../../e2e/testing/signIn";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { friendOnline, onStage, partOf, type Stage, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

const MESSAGES = 100_000;
const ROUNDS = 7;

/** A chat of a hundred thousand messages, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    const page = await phoneWithMessages(stage);
    await slowDown(page);

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // The last round ends in the open chat, so the arrivals below are measured there.
      await page.goBack();
      await page.waitForTimeout(1500);
      const opening = page.evaluate((text) => probes.msFromTapTo(text), `Message ${MESSAGES}`);
      await openChat(page);
      openings.push(await opening);
    }
    report({ name: "a chat of 100,000 messages, from the tap on", ms: partOf(openings, 0.5), limitMs: 400 });

    const { friend, chatId } = await friendOnline(stage);
    await page.waitForTimeout(1500);
    const arrivals: number[] = [];
    const rows: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // The number keeps the texts apart; with equal ones, the words of an earlier round would
      // already be on the screen.
      const text = `Are you there? ${round}`;
      const before = await page.evaluate(() => probes.timesWorded());
      const arrival = page.evaluate((words) => probes.msFromArrivalTo(words), text);
      friend.say(chatId, text);
      arrivals.push(await arrival);
      await page.waitForTimeout(1000);
      rows.push((await page.evaluate(() => probes.timesWorded())) - before);
    }
    report({ name: "a message, from its frame to the screen", ms: partOf(arrivals, 0.5), limitMs: 100 });
    console.log(`${"rows drawn for one new message".padEnd(48)}${String(partOf(rows, 0.5)).padStart(9)}`);

    report({ name: "a key press, on the screen", ms: partOf(await keyPresses(page), 0.95), limitMs: 50 });

    report({
      name: "frame gap, 95 of 100, scrolling up that chat",
      ...(await scrollingGaps(page)),
      goal: 1.2,
    });
  });
}

/**
 * Keys are pressed 150 ms apart, so that one can be shown before the next. The half second lets
 * the last be recorded before the list is read from the page.
 */
async function keyPresses(page: Page): Promise<number[]> {
  await page.getByLabel("Message", { exact: true }).click();
  await page.keyboard.type("See you at nine by the boats", { delay: 150 });
  await page.waitForTimeout(500);
  return page.evaluate(() => probes.keyPresses);
}

/** It shows the newest message of a chat that has so many. */
export async function phoneWithMessages({ service, phone }: Stage, count = MESSAGES): Promise<Page> {
  const seed = (messages: number) => service.controls?.seed({ people: 2, chats: 1, messages });
  // Signing in happens while there is hardly anything to load.
  seed(1);
  const page = await phone("reader");
  await signIn(page, service.url, "p001");

  // They come as they would after a long time offline.
  seed(count);
  // Listens before the page is opened, since a socket opened earlier would not be reported. The
  // page's own acknowledgement is the sign that it has the messages: for 100,000 the number must
  // be above that, so 100,000 itself does not end the wait.
  const isThere = new Promise<void>((resolve) =>
    page.on("websocket", (socket) =>
      socket.on("framesent", ({ payload }) => {
        const frame = JSON.parse(String(payload));
        if (frame.type === "ack" && frame.seq > count) resolve();
      }),
    ),
  );
  // A page without chats: drawing their list after every few messages would take minutes.
  await page.goto(`${service.url}/passkeys`);
  await isThere;

  // Back to the app proper, whose list is now drawn with everything already stored.
  await page.goto(service.url);
  await openChat(page);
  await page.waitForTimeout(1000);
  return page;
}

async function openChat(page: Page) {
  await page.getByRole("button", { name: "Person 2" }).first().click();
}
