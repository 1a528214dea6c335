/*
 * Checks which fact wins the line under a chat's title. Each case lays a few facts over a calm
 * chat, so what it names is what moves the result.
 */
import { expect, test } from "vitest";
import type { User } from "../../db/peopleQueries";
import { subtitleOf } from "./subtitle";

/**
 * Months count from zero, so this is 29 March, ten minutes past midnight local time.
 */
const now = new Date(2027, 2, 29, 0, 10).getTime();
const ben = { username: "ben", deleted: false, statusEmoji: null, statusText: null, statusExpiresAt: null };
const calm = {
  typingNames: [],
  connection: "synced",
  chat: { kind: "direct", noteToSelf: false, channel: false, community: false },
  otherUser: ben as User,
  presence: undefined,
  memberCount: 2,
  now,
} as const;
/**
 * The hour on 28 March, at ten to the next: seen(23) is 23:50, on the calendar day before now.
 */
const seen = (hours: number) => {
  const lastSeenAt = new Date(2027, 2, 28, hours, 50).toISOString();
  return { presence: { online: false, lastSeenAt } };
};

test.each<[string, Partial<Parameters<typeof subtitleOf>[0]>, string | RegExp]>([
  [
    "typing, even while offline",
    { typingNames: ["Ana", "Cy"], connection: "offline" },
    "Ana, Cy are typing…",
  ],
  ["the connection", { connection: "syncing" }, "Connecting…"],
  ["being online", { presence: { online: true } }, "online"],
  ["the status", { otherUser: { ...ben, statusEmoji: "🎧", statusText: "Focusing" } as User }, "🎧 Focusing"],
  // Ten minutes later, and over a night that may be an hour shorter.
  ["yesterday", seen(23), /^last seen yesterday at /],
  ["the name that nothing else beats", { presence: { online: false, lastSeenAt: "never" } }, "ben"],
  [
    "followers",
    { chat: { ...calm.chat, kind: "group", channel: true }, memberCount: 1 },
    "Channel · 1 follower",
  ],
])("under the title stands %s", (_name, facts, expected) => {
  // The spread is shallow, so a case that changes the chat has to bring all of its fields.
  // Patterns leave the formatted time open.
  expect(subtitleOf({ ...calm, ...facts })).toEqual(
    typeof expected === "string" ? expected : expect.stringMatching(expected),
  );
});
