/*
 * Takes one large file to the service and back in two ways, by the app's own functions and by
 * little more than fetch and the sealing of chunks. Both store, seal, upload, download and open
 * it, so the difference is what the app's code adds. start has to be finished before either: it
 * sets address and token and makes the file that both share.
 */
import { setApiToken } from "../../src/foundation/api";
import { setApiUrl } from "../../src/foundation/serverAddress";
import { mediaHeaders, mediaUrl } from "../../src/media-pipeline/mediaAddress";
import {
  FILE_CHUNK,
  newFileSeal,
  openChunk,
  SEALED_CHUNK,
  sealChunk,
} from "../../src/media-pipeline/sealedFile";
import { openSealed, sealFile } from "../../src/media-pipeline/sealedMedia";
import { stageForUpload } from "../../src/media-pipeline/staging";
import { uploadFile } from "../../src/media-pipeline/transfer";
import { hold, loadFiles } from "../../src/platform/fileStore.web";

// Runs in an empty page that has nothing but the app's files.

const SEALED = { mime: "application/octet-stream", purpose: "attachment" } as const;

let file: Blob;

export async function start(token: string, bytes: number) {
  await loadFiles();
  await setApiUrl(location.origin);
  setApiToken(token);
  // 64 KiB is the most that getRandomValues fills in one call.
  const block = new Uint8Array(64 * 1024);
  const parts: Uint8Array<ArrayBuffer>[] = [];
  // The block is filled anew each time, so a copy has to be kept; otherwise all parts would hold
  // the last bytes. Whole blocks are added until the size is reached: 100,000,000 bytes become
  // 1,526 blocks, or 100,007,936 bytes.
  while (parts.length * block.length < bytes) parts.push(crypto.getRandomValues(block).slice());
  file = new Blob(parts);
}

/** From a picked file to one of the service, and back to one that can be looked at. In ms. */
export async function byApp(): Promise<{ sending: number; opening: number }> {
  const id = crypto.randomUUID();
  const startedAt = performance.now();
  const staged = stageForUpload(hold(file), id);
  const { uri, key, nonce } = await sealFile(staged, id);
  const blob = await uploadFile({ ...SEALED, uri });
  const sentAt = performance.now();
  const opened = await openSealed({ blobId: blob.id, key, nonce, mime: "video/mp4" });
  const openedAt = performance.now();
  // Compared after the clock was read, so reading the file again does not count. It is the size
  // that is compared, not the content.
  if ((await (await fetch(opened)).blob()).size !== file.size) throw new Error("Not the same file");
  return { sending: sentAt - startedAt, opening: openedAt - sentAt };
}

/** The same without the app's code around it. */
export async function bare(): Promise<{ sending: number; opening: number }> {
  const seal = newFileSeal();
  const startedAt = performance.now();
  await save(file);
  const sealed = await converted(file, FILE_CHUNK, (chunk, index, isLast) =>
    sealChunk(seal, index, isLast, chunk),
  );
  const answer = await fetch(mediaUrl("").replace(/\/unknown$/, ""), {
    method: "POST",
    headers: { ...mediaHeaders(), "content-type": SEALED.mime, "x-purpose": SEALED.purpose },
    body: sealed,
  });
  const { id } = await answer.json();
  const sentAt = performance.now();
  const download = await fetch(mediaUrl(id), { headers: mediaHeaders() });
  // Cut by the sealed length this time, since openChunk needs exactly the pieces that sealChunk
  // made, in the same order.
  const opened = await converted(await download.blob(), SEALED_CHUNK, (chunk, index, isLast) =>
    openChunk(seal, index, isLast, chunk),
  );
  await save(opened);
  const openedAt = performance.now();
  if (opened.size !== file.size) throw new Error("Not the same file");
  return { sending: sentAt - startedAt, opening: openedAt - sentAt };
}

/** What is sent and what was opened has to outlive the page. */
async function save(blob: Blob) {
  const folder = await navigator.storage.getDirectory();
  // The same name is written over each time. The content takes its place in the file when the
  // stream is closed, so closing belongs to the measured work.
  const writable = await (await folder.getFileHandle("bare", { create: true })).createWritable();
  await writable.write(blob);
  await writable.close();
}

async function converted(
  from: Blob,
  chunkBytes: number,
  change: (chunk: Uint8Array, index: number, isLast: boolean) => Uint8Array,
) {
  // A stream gives pieces of any length, so they are cut anew and the rest is held for the next.
  // Ten bytes in chunks of four, arriving as six and four: one chunk, two bytes held; another
  // chunk, two held; at the end those two go out as the third and last.
  const count = Math.ceil(from.size / chunkBytes);
  const parts: BlobPart[] = [];
  let index = 0;
  let held = new Uint8Array();
  for (const reader = from.stream().getReader(); ; ) {
    const { value, done } = await reader.read();
    const bytes = new Uint8Array(held.length + (value?.length ?? 0));
    bytes.set(held);
    if (value) bytes.set(value, held.length);
    let start = 0;
    // A short chunk goes out only at the end of the stream. If the size divides evenly nothing is
    // left by then, and the last full chunk was already marked by its index. An empty file gives
    // no chunk at all.
    for (; bytes.length - start >= chunkBytes || (done && start < bytes.length); start += chunkBytes) {
      parts.push(change(bytes.subarray(start, start + chunkBytes), index, index === count - 1) as BlobPart);
      index++;
    }
    held = bytes.slice(start);
    if (done) return new Blob(parts);
  }
}
