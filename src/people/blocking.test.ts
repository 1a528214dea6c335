import { expect, test, vi } from "vitest";
import { db } from "../db/connection";
import { listBlockedUsers } from "../db/peopleQueries";
import { api } from "../foundation/endpoints";
import { applyUsers } from "../sync/applyUsers";
import { snapshotFor } from "../sync/testing/records";
import { setBlocked } from "./blocking";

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
