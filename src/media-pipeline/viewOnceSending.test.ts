/*
 * Sends one view-once photo through a test engine and looks at which files remain. The set `files`
 * plays the disk: it starts with the photo, sealing adds a second name and releasing takes names
 * out.
 */
import { expect, test, vi } from "vitest";
import { uuidv7 } from "../model/ids";
import { settled } from "../sync/testing/TestClock";
import { CHAT, testEngine } from "../sync/testing/testEngine";
import { albumMessages } from "./albumMessages";

test("who sends a view-once photo keeps no copy of it, opened or sealed", async () => {
  const files = new Set(["photo"]);
  const keepOpened = vi.fn();
  const unknown = { width: null, height: null, durationMs: null, thumbBlobId: null };
  const { engine, queued } = testEngine({
    keepOpened,
    sealsMedia: async () => true,
    fileExists: (uri) => files.has(uri),
    releaseFile: (uri) => void files.delete(uri),
    async sealFile(_uri, name) {
      files.add(name);
      return { uri: name, key: "key", nonce: "nonce", size: 5 };
    },
    uploadFile: async ({ mime, purpose }) => ({
      ...{ id: uuidv7(), mime, purpose, size: 5, createdAt: "2026-01-01T00:00:00.000Z" },
      ...unknown,
    }),
  });
  const photo = { kind: "image", uri: "photo", mime: "image/jpeg", width: 4, height: 3 } as const;
  engine.sendMessages(albumMessages(CHAT, [{ ...photo, viewOnce: true }], {}, (uri) => uri));
  await settled();
  // One queued message shows that the sending went through. The empty set means that both the
  // photo and its sealed file were released, and `keepOpened` was never called.
  expect([queued().length, keepOpened.mock.calls, [...files]]).toEqual([1, [], []]);
});
