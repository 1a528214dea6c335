import { expect, test } from "vitest";
import { attachmentsOf, isMediaContent, mediaOf, previewOf, stripLocalFields } from "./contentMedia";

const photo = { blobId: "p", mime: "image/png", size: 1 };
const image = { ...photo, blobId: "i", thumbBlobId: "it" };

test("malformed contents have no files", () => {
  const contents = [
    null,
    {},
    { attachments: {} },
    { attachments: [null, "x", { blobId: 1, mime: "a" }, { blobId: "b" }] },
  ];
  expect(contents.flatMap(attachmentsOf)).toEqual([]);
  expect(previewOf({ preview: {} })).toBeNull();
  const preview = {
    url: "u",
    title: {},
    description: ["d"],
    siteName: "s",
    image: { blobId: "i" },
    later: {},
  };
  expect(previewOf({ preview })).toStrictEqual({ url: "u", siteName: "s", later: {} });
  expect([isMediaContent({ attachments: null }), isMediaContent({})]).toEqual([true, false]);
});

test("a content names every file it keeps on the service", () => {
  const content = { attachments: [{ ...photo, thumbBlobId: "pt" }], preview: { url: "u", image } };
  expect(mediaOf(content).map(({ blobId, mime }) => `${blobId} ${mime}`)).toEqual([
    "p image/png",
    "pt image/jpeg",
    "i image/png",
    "it image/jpeg",
  ]);
  expect(mediaOf({ preview: { url: "u", image: { blobId: "i" } } })).toEqual([]);
});

test("paths on this phone stay here", () => {
  expect(stripLocalFields({ ...photo, localUri: "a", localThumbUri: "b" })).toEqual(photo);
});
