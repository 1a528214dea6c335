/*
 * Pins down where the size limit lies, and that both ways out, sealing and uploading, check it
 * before they touch the file or the network.
 */
import { afterEach, expect, test, vi } from "vitest";
import { LIMITS } from "../model/limits";
import { fileStore } from "../platform/fileStore";
import { sealFile } from "./sealedMedia";
import { isTooLarge } from "./sizeLimit";
import { TooLargeError, uploadFile } from "./transfer";

afterEach(() => {
  vi.restoreAllMocks();
});

test("what sealing adds counts too", () => {
  // 1600 tags of 16 bytes are 25,600, so a plain file of exactly this size still fits and one byte
  // more does not.
  const largest = LIMITS.MAX_BLOB_BYTES - 16 * 1600; // a tag for each chunk
  expect([0, largest, largest + 1, LIMITS.MAX_BLOB_BYTES].map(isTooLarge)).toEqual([
    false,
    false,
    true,
    true,
  ]);
});

test("nothing goes to the service that it would refuse for its size", async () => {
  vi.spyOn(fileStore, "size").mockReturnValue(LIMITS.MAX_BLOB_BYTES + 1);
  // Both spies must stay without calls.
  const read = vi.spyOn(fileStore, "read");
  const send = vi.spyOn(globalThis, "fetch");
  await expect(sealFile("outbox/a", "a")).rejects.toThrow(TooLargeError);
  await expect(uploadFile({ uri: "outbox/a", mime: "", purpose: "attachment" })).rejects.toThrow(
    TooLargeError,
  );
  expect([read, send].map(({ mock }) => mock.calls)).toEqual([[], []]);
});
