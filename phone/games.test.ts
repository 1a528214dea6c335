import { beforeAll, expect, test } from "vitest";
import { startWith } from "./testing/startPhones";

const [, ana, ben] = await startWith("Ana", "Ben");
beforeAll(async () => {
  await ana.press("New chat");
  await ana.press(/^Ben /);
});

test("a coin comes to rest, on both phones on the same side", async () => {
  await ana.press("Attach");
  await ana.press("Games");
  await ana.press("Coin");
  await ben.press(/^Ana /);
  for (const person of [ana, ben]) await person.see(SIDE);
  expect(ben.seeAll(SIDE)).toEqual(ana.seeAll(SIDE));
});

test("a poll is written, voted in by a tap, and held for its options", async () => {
  await ana.press("Attach");
  await ana.press("Poll");
  await ana.write("Question", "Lunch?");
  await ana.write("Option 1", "Pizza");
  await ana.write("Option 2", "Tacos");
  await ana.press("Send poll");
  await ben.press("Pizza, 0 votes");
  await ana.hold("Pizza, 1 vote");
  await ana.press("End poll");
  await ana.press("End poll");
  await ben.press("1 person voted · Voting ended · See votes");
  await ben.see("You");
});

const SIDE = /^(👑 Heads|🪐 Tails)$/;
