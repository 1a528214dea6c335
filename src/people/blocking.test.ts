import { expect, test, vi } from "vitest";
import { db } from "../db/connection";
import { listBlockedUsers } from "../db/peopleQueries";
import { api } from "../foundation/endpoints";
import { applyBlocks, applyUsers } from "../sync/incoming/applyUsers";
import { noteLostBlocks } from "../sync/lost/lostBlocks";
import { snapshotFor } from "../sync/testing/records";
import { useAskStore } from "../ui/ask";
import { useToastStore } from "../ui/toast";
import { confirmBlock, repeatLostBlocks, setBlocked } from "./blocking";

test("two people blocked in a row both stay blocked, however long the first answer takes", async () => {
  applyUsers(db, [snapshotFor("ben").me, snapshotFor("cleo").me]);
  const blocked: string[] = [];
  vi.spyOn(api.blocks, "block").mockImplementation(async (userId) => {
    blocked.push(userId);
    const userIds = [...blocked];
    await new Promise((resolve) => setTimeout(resolve, userId === "ben" ? 20 : 0));
    return { userIds };
  });
  await Promise.all([setBlocked("ben", true), setBlocked("cleo", true)]);
  expect(listBlockedUsers(db).map(({ id }) => id)).toEqual(["ben", "cleo"]);
});

test("a login page that answers in the service's place blocks and unblocks nobody", async () => {
  applyUsers(db, [snapshotFor("ben").me, snapshotFor("cleo").me]);
  applyBlocks(db, ["ben"]);
  vi.spyOn(api.blocks, "block").mockResolvedValue({ message: "Log in first" } as never);
  await expect(setBlocked("cleo", true)).rejects.toThrow("did not answer");
  expect(listBlockedUsers(db).map(({ id }) => id)).toEqual(["ben"]);
});

test("nobody reads that somebody is blocked whom the service didn't block", async () => {
  vi.spyOn(api.blocks, "block").mockRejectedValue(new Error("No network"));
  const onDone = vi.fn();
  const blocking = confirmBlock({ id: "ben", displayName: "Ben" }, onDone);
  useAskStore.getState().asked[0].answer("do");
  await blocking;
  expect([onDone.mock.calls, useToastStore.getState().message]).toEqual([[], null]);
});

test("whom a service that went back has let in is blocked again, unless the person has let them in meanwhile", async () => {
  applyUsers(db, [snapshotFor("ben").me, snapshotFor("cleo").me]);
  applyBlocks(db, ["ben", "cleo"]);
  noteLostBlocks(db, []);
  applyBlocks(db, []);
  vi.spyOn(api.blocks, "unblock").mockResolvedValue({ userIds: [] });
  await setBlocked("cleo", false);
  const block = vi.spyOn(api.blocks, "block").mockReset();
  block.mockRejectedValueOnce(new Error("No network")).mockResolvedValue({ userIds: ["ben"] });
  for (let connection = 0; connection < 3; connection++) await repeatLostBlocks();
  expect(block.mock.calls).toEqual([["ben"], ["ben"]]);
  expect(listBlockedUsers(db).map(({ id }) => id)).toEqual(["ben"]);
});
