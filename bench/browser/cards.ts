/*
 * Measures a group chat made of polls, games and countdowns: how many rows are drawn again for one
 * vote, and how evenly the chat scrolls. The group is filled before the reader signs in, partly by
 * messages from the friend's device and partly by votes written straight into the service's store.
 * What is handed on is the friend and the id of the last poll, where the friend's vote is the one
 * still open.
 */
import type { Page } from "playwright-core";
import { signIn } from "../../e2e/testing/signIn";
import type { Device } from "../../service/testing/people";
import type { MessageContent } from "../../src/model/content";
import { pollVoteKey } from "../../src/model/contentRules";
import { uuidv7 } from "../../src/model/ids";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { friendOnline, onStage, type Stage, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

/**
 * The friend is one of them, so the last poll has 99 votes and reaches 100 with the one that is
 * measured.
 */
const PEOPLE = 100;
const COUNT = 200;
/**
 * A letter is the id of an option, and a poll shows the first few of them.
 */
const OPTIONS = "abcdefghij";

const HOUR_MS = 3_600_000;
const CHOICES = ["🍕 Pizza", "🍣 Sushi", "🌮 Tacos", "🍔 Burgers", "🍜 Ramen", "Curry", "Salad", "Tapas"];

/** In turns. */
const CARDS: ((number: number) => MessageContent)[] = [
  poll,
  () => ({ type: "game", game: "dice" }),
  () => ({ type: "game", game: "wheel", options: CHOICES }),
  () => ({ type: "countdown", title: "Fireworks", at: new Date(Date.now() + HOUR_MS / 2).toISOString() }),
  () => ({ type: "game", game: "coin" }),
];

/** A group in which nobody writes anything but cards, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    const { friend, lastId } = await groupWithCards(stage);
    const page = await stage.phone("reader");
    await signIn(page, stage.service.url, "p001");
    await page.getByRole("button", { name: "All of us" }).first().click();
    await page.getByRole("button", { name: "Jump to latest messages" }).click(); // from the first unread one
    await page.getByText(`Question ${COUNT}`, { exact: true }).waitFor();
    await page.waitForTimeout(3000);
    await slowDown(page);

    const rows = await rowsDrawnForOneVote(page, friend, lastId);
    console.log(`${"rows drawn for one vote among 100".padEnd(48)}${String(rows).padStart(9)}`);
    const gaps = await scrollingGaps(page);
    report({ name: `frame gap, 95 of 100, scrolling ${COUNT} cards`, ...gaps, goal: 1.2 });
  });
}

/** The last card is a poll in which all have voted but the friend. */
async function groupWithCards(stage: Stage) {
  const { controls, service } = stage.service;
  controls!.seed({ people: PEOPLE, chats: 1, messages: 1 });
  // By a clock that is ahead, games stay new: each begins to move when it comes into view.
  controls!.clock(HOUR_MS);
  const userIds = controls!.state<{ id: string }>({ table: "users" }).map(({ id }) => id);
  const { friend } = await friendOnline(stage);
  const memberIds = userIds.filter((id) => id !== friend.userId);
  const { id: groupId } = await friend.api.conversations.createGroup({ name: "All of us", memberIds });

  // The id is made here, so it can be returned and used for the votes without waiting for an
  // answer.
  const send = (content: MessageContent, voters: string[]) => {
    const id = uuidv7();
    const clientTs = new Date().toISOString();
    const { type: kind } = content;
    friend.request({ type: "message.send", id, conversationId: groupId, kind, content, clientTs });
    if (kind !== "poll") return id;
    // Squares spread the votes unevenly: places 0 to 9 give 0, 1, 4, 9, 6, 5, 6, 9, 4, 1. So a, b,
    // e, f, g and j get votes, while c, d, h and i stay empty.
    for (const [place, userId] of voters.entries()) {
      service.store.run(
        "insert into reactions (message_id, user_id, emoji, created_at) values (?, ?, ?, ?)",
        ...[id, userId, pollVoteKey(OPTIONS.charAt((place * place) % OPTIONS.length)), service.now()],
      );
    }
    return id;
  };
  // Every fifth card is a poll, as 5, 10 and 15 lead to the first entry of CARDS. The number of
  // voters starts again at 30: card 25 has 25 of them, card 30 none, card 35 five. Card 200 is
  // sent after the loop, with all members voting.
  for (let number = 1; number < COUNT; number++) {
    send(CARDS[number % CARDS.length](number), memberIds.slice(0, number % 30));
  }
  return { friend, lastId: send(poll(COUNT), memberIds) };
}

function poll(number: number): MessageContent {
  const options = [...OPTIONS].map((id) => ({ id, text: `Option ${id.toUpperCase()}` }));
  // Two to ten options: number 35 gives 2 + 8, number 45 gives 2 + 0. The last poll would get four
  // by this rule but shows all ten.
  const shown = number === COUNT ? options : options.slice(0, 2 + (number % 9));
  return { type: "poll", question: `Question ${number}`, options: shown, multiple: false };
}

async function rowsDrawnForOneVote(page: Page, friend: Device, messageId: string): Promise<number> {
  const before = await page.evaluate(() => probes.timesWorded());
  friend.request({ type: "reaction.set", messageId, emoji: pollVoteKey("a") });
  await page.getByText(`${PEOPLE} people voted`).waitFor();
  // The text shows that the vote has arrived; the second after it lets late drawings count as
  // well.
  await page.waitForTimeout(1000);
  return (await page.evaluate(() => probes.timesWorded())) - before;
}
