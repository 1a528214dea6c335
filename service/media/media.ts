/*
 * Takes in files and gives them back, whole or in part, and lets people copy them or delete their
 * stickers. An upload's headers become the blob's description, and addBlob records it and has the
 * bytes stored under the new id. Reading starts from the blob's row and goes through refuseOpened
 * before anything is answered, so a view-once file closes for its meta and its bytes alike. The
 * thumb route reaches that check through sendFile.
 */
import { z } from "zod";
import { BlobPurpose } from "../../src/model/enumerations";
import { LIMITS } from "../../src/model/limits";
import { UPLOAD_HEADERS } from "../../src/model/uploadHeaders";
import type { Asker, Change } from "../Change";
import { FileAnswer, type Question, signedIn, upload } from "../endpoint";
import { checked, Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import { addBlob, blobRow, blobView } from "./blobs";
import { byteRange } from "./byteRange";
import { refuseOpened } from "./viewOnce";

/** What a phone does not know of a file, it leaves out or calls 0. */
const Measure = z.coerce.number().int().positive().nullable().catch(null);

/**
 * A measure that is missing, zero or no number becomes null and does not fail the upload: "20"
 * gives 20, "0" and "wide" give null. A content type of more than 128 characters does fail it.
 */
const UploadHeaders = z.object({
  "content-type": z.string().max(128).default("application/octet-stream"),
  [UPLOAD_HEADERS.purpose]: BlobPurpose,
  [UPLOAD_HEADERS.width]: Measure,
  [UPLOAD_HEADERS.height]: Measure,
  [UPLOAD_HEADERS.durationMs]: Measure,
});

export const mediaEndpoints = [
  upload("POST /media", LIMITS.MAX_BLOB_BYTES, (change, { userId }, { headers, body }) => {
    const about = checked(UploadHeaders, headers);
    const purpose = about[UPLOAD_HEADERS.purpose];
    const mime = about["content-type"];
    // The route's own limit is the general one for blobs. The limit by purpose and type can be
    // checked only here, once the headers are read.
    if (body.length > maxBytes(purpose, mime)) throw new Failure("payload_too_large", MESSAGES.tooLarge);
    const view = {
      purpose,
      mime,
      size: body.length,
      width: about[UPLOAD_HEADERS.width],
      height: about[UPLOAD_HEADERS.height],
      durationMs: about[UPLOAD_HEADERS.durationMs],
      thumbBlobId: null,
    };
    // The id is made inside addBlob and handed to this function, so that the row and the stored
    // bytes go by the same id.
    return addBlob(change, userId, view, (id) => change.store.files.write(id, body));
  }),

  signedIn("GET /media/{id}", null, sendFile),

  // There are no small pictures here: a plain one stands for itself, and in a sealed file we see none.
  signedIn("GET /media/{id}/thumb", null, (change, asker, question) => {
    const { mime } = blobView(blobRow(change.store, question.path.id));
    // A sealed file that is uploaded without an image type ends here with not found. For the rest,
    // sendFile looks the row up again and makes the view-once check.
    if (!mime.startsWith("image/")) throw notFound();
    return sendFile(change, asker, question);
  }),

  signedIn("GET /media/{id}/meta", null, (change, { userId }, { path }) => {
    const row = blobRow(change.store, path.id);
    refuseOpened(change, row, userId);
    return blobView(row);
  }),

  signedIn("POST /media/{id}/copy", null, (change, { userId }, { path }) => {
    const row = blobRow(change.store, path.id);
    // This holds for the sender too, and whether or not the photo was opened: a copy would be a
    // separate blob under another id.
    if (row.view_once_id) throw new Failure("forbidden", MESSAGES.notAllowed);
    return addBlob(change, userId, blobView(row), (id) => change.store.files.copy(row.id, id));
  }),

  // Only the copies of one's stickers: other files may stand in somebody's chat.
  signedIn("DELETE /media/{id}", null, (change, { userId }, { path }) => {
    const row = blobRow(change.store, path.id);
    // Both must hold, so even the owner is refused for a file with any purpose but sticker.
    if (row.user_id !== userId || blobView(row).purpose !== "sticker") {
      throw new Failure("forbidden", MESSAGES.notAllowed);
    }
    change.store.run("delete from blobs where id = ?", row.id);
    // The row goes first and the bytes later. Were it the other way round, a change that failed in
    // between would leave a row without its file.
    change.afterwards(() => change.store.files.remove(row.id));
  }),
];

function sendFile(change: Change, { userId }: Asker, { path, headers }: Question<unknown>): FileAnswer {
  const row = blobRow(change.store, path.id);
  refuseOpened(change, row, userId);
  const { mime, size } = blobView(row);
  const range = byteRange(headers.range, size);
  if (range === "beyond")
    return new FileAnswer(new Uint8Array(), { "content-range": `bytes */${size}` }, 416);

  // The end is exclusive here but inclusive in the header. For 7- of ten bytes, start is 7 and end
  // is 10, which gives a length of 3 and "bytes 7-9/10".
  const { start, end } = range ?? { start: 0, end: size };
  const answerHeaders = {
    "content-type": mime,
    "content-length": String(end - start),
    "accept-ranges": "bytes",
    // The app keeps what it may keep, and clears it when somebody signs out.
    "cache-control": "no-store",
    ...(range && { "content-range": `bytes ${start}-${end - 1}/${size}` }),
  };
  return new FileAnswer(change.store.files.read(row.id, start, end), answerHeaders, range ? 206 : 200);
}

/**
 * The order matters: a sticker that is a GIF is held to the sticker limit, and a GIF would
 * otherwise fall under the limit for images in general.
 */
function maxBytes(purpose: BlobPurpose, mime: string): number {
  if (purpose === "sticker") return LIMITS.MAX_STICKER_BLOB_BYTES;
  if (mime === "image/gif") return LIMITS.MAX_GIF_BYTES;
  return mime.startsWith("image/") ? LIMITS.MAX_IMAGE_BYTES : LIMITS.MAX_BLOB_BYTES;
}
