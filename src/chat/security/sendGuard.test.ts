/*
 * Runs the send guard against a database in memory and a bare panel store, without any screen. The
 * tests change a pinned identity, start sends and answer through `heldSend` as the sheet would.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createStore, type StoreApi } from "zustand";
import { setVerified } from "../../crypto/identity";
import { pinIdentity } from "../../crypto/identityPins";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { ANA, addMember, BEN, ME } from "../../db/testing/rows";
import { type ChatPanels, NOTHING_OPEN } from "../chatControls";
import { createSendGuard, type SendGuard } from "./sendGuard";

let db: AppDatabase;
let panels: StoreApi<ChatPanels>;
let guard: SendGuard;

// Everybody starts pinned to "first" and verified, so pinning "second" later is a change of a
// verified code. Ana shares "chat" with the person, Ben is only in "other".
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
  panels = createStore<ChatPanels>(() => NOTHING_OPEN);
  guard = createSendGuard(db, { id: "chat", meId: ME, panels });
  for (const [chat, userId] of [
    ["chat", ME],
    ["chat", ANA],
    ["other", BEN],
  ]) {
    addMember(db, chat, userId);
    pinIdentity(db, userId, "first");
    setVerified(db, userId, true);
  }
});

/**
 * Read anew on each call, since an answer replaces the state.
 */
const held = () => panels.getState().heldSend;

test("a send waits for an answer once a verified contact's code has changed", () => {
  const send = vi.fn();
  guard.run(send);
  expect(send).toHaveBeenCalledTimes(1);

  pinIdentity(db, ANA, "second");
  guard.run(send);
  expect(held()?.userIds).toEqual([ANA]);
  held()?.answer(false);
  expect([held(), send.mock.calls.length]).toEqual([null, 1]);

  // A yes also accepts the new code, so the next send goes without a question: one send before the
  // change plus these two makes 3.
  guard.run(send);
  held()?.answer(true);
  guard.run(send);
  expect([held(), send.mock.calls.length]).toEqual([null, 3]);
});

test("a later send takes the place of the one that waits, also into another chat", async () => {
  pinIdentity(db, ANA, "second");
  pinIdentity(db, BEN, "second");
  const first = guard.confirm();
  const second = guard.confirm("other");
  expect(await first).toBe(false);
  expect(held()?.userIds).toEqual([BEN]);
  held()?.answer(true);
  expect(await second).toBe(true);
  // Ana's question was answered with no, so her change is still unaccepted and this chat asks
  // again.
  guard.run(() => {});
  expect(held()?.userIds).toEqual([ANA]);
});
