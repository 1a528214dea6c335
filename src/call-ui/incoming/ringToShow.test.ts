/*
 * Checks which of several ringing calls is shown when one is in a muted chat. Each case gets its
 * own in-memory database with a muted and a loud chat.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../../db/openDatabase";
import { addChat } from "../../db/testing/rows";
import type { CallState } from "../../model/callState";
import { ringToShow } from "./ringToShow";

/**
 * Holds only some fields of a call, hence the cast.
 */
const callIn = (conversationId: string) => {
  const times = { startedAt: "2027-01-01T12:00:00.000Z", rungAt: {} };
  return {
    conversationId,
    callId: `call in ${conversationId}`,
    ringing: ["me"],
    ...times,
  } as unknown as CallState;
};
const muted = callIn("muted");
const loud = callIn("loud");

test.each([
  ["hides no other one", [muted, loud], {}, "loud"],
  ["stays silent alone", [muted], {}, undefined],
  ["is heard by whoever wants to", [muted, loud], { hearsMuted: true }, "muted"],
  ["makes no other ring longer", [loud, muted], { expired: [loud.callId] }, undefined],
])("a call in a muted chat %s", (_, calls, wishes, shown) => {
  const { db } = openDatabase(":memory:");
  addChat(db, "muted", { mutedUntil: Date.now() + 60_000 });
  addChat(db, "loud");
  // In the last case the loud ring has expired and the muted one may not be heard, so nothing is
  // left to show.
  const listener = { meId: "me", hearsMuted: false, expired: [], ...wishes };
  expect(ringToShow(db, calls, listener)?.conversationId).toBe(shown);
});
