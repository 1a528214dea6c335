/*
 * Checks which sender keys are copied to the shared store and when a file is written again. One
 * database goes through all steps in order, and an array plays the store, so each expectation
 * builds on the earlier ones.
 */
import { eq } from "drizzle-orm";
import { afterEach, expect, test } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { senderKeys } from "../db/schema/encryption";
import { forgetSharedKeys, mirrorSenderKeys, setSharedKeyStore, sharedKeyFile } from "./keyMirror";

// The store is module state and would otherwise outlive the test.
afterEach(() => setSharedKeyStore(null));

test("another process finds the keys of others, each written when it changes, and none of this device", () => {
  const { db } = openDatabase(":memory:");
  const key = { senderUserId: "ben", baseIteration: 7, baseChainKey: "chain", signingPublic: "public" };
  const row = (keyId: string, signingSecret: string | null) => ({
    ...key,
    ...{ conversationId: "chat", senderDeviceId: "d", keyId, signingSecret, createdAt: 1 },
  });
  db.insert(senderKeys)
    .values([row("theirs", null), row("own", "secret")])
    .run();

  mirrorSenderKeys(db); // no store, as on Android
  const files: [string, string][] = [];
  // Writes are appended, so rewriting a file shows as another entry; splice empties the same array
  // in place.
  const store = { write: (...file: [string, string]) => void files.push(file), clear: () => files.splice(0) };
  setSharedKeyStore(store);
  mirrorSenderKeys(db, []);
  mirrorSenderKeys(db, ["another chat"]);
  expect(files).toEqual([]);
  mirrorSenderKeys(db, ["chat"]);
  // Drops the record held in memory; the next run reads it from the database and finds the file
  // unchanged.
  setSharedKeyStore(store); // the app starts anew
  mirrorSenderKeys(db);
  expect(files).toEqual([
    [sharedKeyFile("chat", "d", "theirs"), '{"v":1,"su":"ben","it":7,"ck":"chain","sp":"public"}'],
  ]);
  expect(files[0][0]).toBe("fa50cb2f0bd37f4de7ed17af5693a6025e73e8a631e3976528fbf7131e66bb95.json");

  // Another iteration changes the text and thus its fingerprint.
  db.update(senderKeys).set({ baseIteration: 3 }).where(eq(senderKeys.keyId, "theirs")).run();
  mirrorSenderKeys(db);
  expect(files).toHaveLength(2);
  forgetSharedKeys();
  expect(files).toEqual([]);
  // Forgetting also emptied the record, so the key is written again.
  mirrorSenderKeys(db);
  expect(files).toHaveLength(1);
});
