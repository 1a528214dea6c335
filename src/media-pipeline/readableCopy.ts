import type { StoredAttachment } from "../db/contentMedia";
import { msg } from "../foundation/i18n";
import { isSafeBlobId } from "../model/blobId";
import { UNFINISHED } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { safeFileName } from "./fileNames";
import { FILES_DIR, forgottenSince } from "./mediaCache";
import { openSealed, sealedMain } from "./sealedMedia";
import { liveLocalUri } from "./staging";
import { downloadFile } from "./transfer";

/** Under way, by blob id: a message and the chat's list of files may ask at the same time. */
const copying = new Map<string, Promise<string>>();

/** Answers the address of a copy that has the file's own name, for other apps. It is made once. */
export function readableCopy(file: StoredAttachment): Promise<string> {
  const running = copying.get(file.blobId);
  if (running) return running;
  const copy = makeCopy(file).finally(() => copying.delete(file.blobId));
  copying.set(file.blobId, copy);
  return copy;
}

async function makeCopy(file: StoredAttachment): Promise<string> {
  if (!isSafeBlobId(file.blobId)) throw new Error("Not a blob id");
  const copy = `${FILES_DIR}/${file.blobId}/${safeFileName(file.name ?? "")}`;
  if (!fileStore.size(copy)) {
    const unfinished = copy + UNFINISHED;
    const startedAt = Date.now();
    try {
      await fill(unfinished, file);
      if (forgottenSince(file.blobId, startedAt)) throw new Error(msg("This file is gone"));
      fileStore.move(unfinished, copy);
    } catch (error) {
      fileStore.delete(unfinished);
      throw error;
    }
  }
  return fileStore.addressOf(copy);
}

async function fill(place: string, file: StoredAttachment) {
  const local = liveLocalUri(file.localUri);
  const sealed = sealedMain(file);
  if (local) fileStore.copy(local, place);
  else if (sealed) fileStore.copy(await openSealed(sealed), place);
  else await downloadFile(file.blobId, place);
}
