/*
 * Checks what `copyContent` keeps, replaces and drops, with the service's copy call mocked to
 * rename blobs.
 */
import { expect, test, vi } from "vitest";
import { api } from "../../foundation/endpoints";
import type { BlobView } from "../../model/media";
import { copyContent } from "./forwarding";

test("a forwarded message calls nobody and has copies of the files, of sealed ones with what opens them", async () => {
  vi.spyOn(api.media, "copy").mockImplementation(async (blobId) => {
    // Stands for a file that can't be copied. Only the preview's picture uses it, and the link
    // must survive without it.
    if (blobId === "gone") throw new Error("404");
    const copy = { id: `${blobId}2`, mime: "image/webp", size: 9, thumbBlobId: null };
    return copy as unknown as BlobView;
  });
  const plain = { blobId: "plain", mime: "image/jpeg", size: 0, localUri: "outbox/a.jpg" };
  const sealed = {
    blobId: "sealed",
    thumbBlobId: "thumb",
    mime: "image/jpeg",
    size: 7,
    key: "k",
    nonce: "n",
  };
  const preview = { url: "https://a.example", image: { blobId: "gone", mime: "image/jpeg", size: 1 } };
  const mentions = [{ userId: "all", name: "all" }];
  // The plain file takes the type and size of its copy (webp, 9) and loses `localUri`. The sealed
  // one keeps its own (jpeg, 7) along with key and nonce.
  expect(await copyContent({ type: "image", attachments: [plain, sealed], preview, mentions })).toEqual({
    type: "image",
    attachments: [
      { blobId: "plain2", mime: "image/webp", size: 9 },
      { ...sealed, blobId: "sealed2", thumbBlobId: "thumb2" },
    ],
    preview: { url: "https://a.example" },
  });
});
