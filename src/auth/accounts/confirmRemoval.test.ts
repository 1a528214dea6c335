/*
 * Sets up an idle slot with keys and one unsent message, then checks that the question names all
 * that would be lost and that a yes alone is not enough.
 */
import { expect, test, vi } from "vitest";
import { openDatabase } from "../../db/openDatabase";
import { addMessage } from "../../db/testing/rows";
import { databaseName, newSlot, slotKey } from "../../foundation/accountSlots";
import type { Me } from "../../model/account";
import { deviceLock } from "../../platform/deviceLock";
import { secureStore } from "../../platform/secureStore";
import { useAskStore } from "../../ui/ask";
import { confirmRemoval } from "./confirmRemoval";

test("removing an account tells what goes with it, and asks the phone's owner", async () => {
  const slot = newSlot();
  for (const name of ["e2ee", "e2eeAside"]) await secureStore.set(slotKey(name, slot), "keys");
  const { db, close } = openDatabase(databaseName(slot));
  addMessage(db, "unsent", null, { status: "pending" });
  close();

  // The user says yes in both passes, so the result can only follow the device lock.
  for (const isOwner of [false, true]) {
    vi.spyOn(deviceLock, "authenticate").mockResolvedValue(isOwner);
    const removal = confirmRemoval({ slot, me: { username: "work" } as Me, active: false });
    // The question comes up after several asynchronous reads, hence the polling.
    await expect.poll(() => useAskStore.getState().asked).toHaveLength(1);
    const [{ question, answer }] = useAskStore.getState().asked;
    // The `s` flag lets `.*` run across the blank lines between paragraphs.
    expect(question.message).toMatch(
      /^1 message hasn't been sent yet .*12-word recovery phrase.*earlier keys/s,
    );
    answer("do");
    expect(await removal).toBe(isOwner);
  }
});
