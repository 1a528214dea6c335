/*
 * Checks which picture becomes the sticker when cutting out works, finds nothing, fails or is not
 * offered, and that preparing happens once. The scaler and the cutter are replaced, while the work
 * file is a real one in the file store.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { writeFile } from "../media-pipeline/testing/files";
import type { SubjectCutter } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { pictureScaler } from "../platform/pictureScaler";
import { makeSticker, prepareStickerMaker } from "./makeSticker";

/**
 * Vitest moves the mock above the imports, so the object it returns must be hoisted too. Tests
 * change its one field to choose the cutter.
 */
const cutter = vi.hoisted(() => ({ subjectCutter: null as SubjectCutter | null }));
vi.mock("../platform/subjectCutter", () => cutter);

const square = { uri: "cache/square.png", width: 512, height: 512 };
const subject = { uri: "cache/subject.webp", width: 300, height: 700 };

beforeEach(() => {
  // Node has nothing that reads pictures.
  vi.spyOn(pictureScaler, "toJpeg").mockImplementation(async (_photo, longestEdge) => {
    // Really written, so that the check for an empty cache would find it if it were not dropped.
    return { uri: await writeFile("cache/photo.jpg", "photo"), width: longestEdge, height: 768 };
  });
  vi.spyOn(pictureScaler, "toSquarePng").mockResolvedValue(square);
});

test.each<[string, SubjectCutter | null, object]>([
  ["its subject", { cutOut: async () => subject }, { ...subject, cutOut: true }],
  ["the photo where nothing cuts", null, { ...square, cutOut: false }],
  ["the photo without a subject", { cutOut: async () => null }, { ...square, cutOut: false }],
  [
    "the photo when cutting fails",
    { cutOut: () => Promise.reject(new Error()) },
    { ...square, cutOut: false },
  ],
])("makes a sticker of %s, and leaves no work file", async (_name, subjectCutter, made) => {
  cutter.subjectCutter = subjectCutter;
  expect(await makeSticker("cache/picked.jpg")).toEqual(made);
  expect(fileStore.list("cache")).toEqual([]);
});

test("gets ready once", () => {
  // It rejects, which must not surface as an unhandled rejection. The flag behind "once" lasts as
  // long as the module, so no earlier test here may prepare.
  const prepare = vi.fn(() => Promise.reject(new Error("No network")));
  cutter.subjectCutter = { prepare };
  prepareStickerMaker();
  prepareStickerMaker();
  expect(prepare).toHaveBeenCalledOnce();
});
