import { expect, test } from "vitest";
import {
  clearAllMedia,
  forgetBlobs,
  mediaUsage,
  OPENED_DIR,
  trimMediaCache,
} from "../../media-pipeline/mediaCache";
import { fileExists, stageForUpload } from "../../media-pipeline/staging";
import { writeFile } from "../../media-pipeline/testing/files";

test.each([
  ["one chat", () => forgetBlobs(new Set(["photo"]))],
  ["everything", clearAllMedia],
  ["for a lower limit", () => trimMediaCache(0)],
])("clearing %s leaves what waits to be sent", async (_what, clear) => {
  await writeFile(`${OPENED_DIR}/photo.jpg`, "opened");
  // The same photo goes on to somebody else.
  const waiting = stageForUpload(await writeFile("cache/photo.jpg", "to be sent"), "photo");
  await clear();
  expect(mediaUsage().total).toBe(0);
  expect(fileExists(waiting)).toBe(true);
});
