/*
 * Checks that one call gives a message attachment and an upload that agree on the file.
 */
import { expect, test } from "vitest";
import { stripLocalFields } from "../db/contentMedia";
import { Attachment } from "../model/content";
import { uuidv7 } from "../model/ids";
import { outgoingFile } from "./outgoingFile";

test("what a message says of a file stands without what nobody knows of it", () => {
  const placeholderId = uuidv7();
  const video = { placeholderId, uri: "outbox/a.mp4", mime: "video/mp4", width: null, durationMs: 0 };
  const thumb = { uri: "outbox/a-thumb.jpg", mime: "image/jpeg", width: 9, height: 9 };
  const { attachment, upload } = outgoingFile({ kind: "video", ...video, thumb });
  expect(attachment).toMatchObject({ localUri: video.uri, localThumbUri: thumb.uri });
  // The null width is left out altogether, whereas a duration of 0 is a known value and stays.
  // Without its local addresses the attachment must pass the content schema with nothing lost.
  const shared = { blobId: placeholderId, mime: "video/mp4", size: 0, durationMs: 0 };
  expect(Attachment.parse(stripLocalFields(attachment))).toEqual(shared);
  expect(stripLocalFields(attachment)).toEqual(shared);
  expect(upload).toMatchObject({ placeholderId, thumb, upload: { uri: video.uri, compress: true } });
});
