import type { AppDatabase } from "../db/handle";
import { pendingUploads } from "../db/schema/queues";
import { isSafeBlobId } from "../model/blobId";
import { isWorkFile } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { FOLDERS } from "./accountFolders";

/**
 * Files on their way to the service lie in a folder of the account's own, since sending may outlive the app. Their
 * staged reference, "outbox/…", is what messages and pending uploads keep: it stays true when the system moves the
 * app's folders.
 */
export const OUTBOX = FOLDERS.outbox.replace("documents/", "");

/** An address from before the system moved the folders, of Android or iOS. */
const MOVED_ADDRESS = new RegExp(`/(?:files|Documents)/${OUTBOX}/([^/]+)$`);

/** Moves the file here, or copies it when it is not the app's own. Answers the staged reference. */
export function stageForUpload(source: string, id: string): string {
  if (!isSafeBlobId(id)) throw new Error("Not an upload id");
  const extension = /\.([a-z0-9]+)$/i.exec(source.split("?", 1)[0])?.[1].toLowerCase();
  // Under such a name, the sealed copy would take its place.
  const name = extension && !isWorkFile(`.${extension}`) ? `${id}.${extension}` : id;
  moveOrCopy(source, `${FOLDERS.outbox}/${name}`, isOwnTemp(source));
  return `${OUTBOX}/${name}`;
}

export type Stage = typeof stageForUpload;

/** When what the files are staged for fails, all of them are back where they were, and somebody may still look at them. */
export function stagingFor<Result>(send: (stage: Stage) => Result): Result {
  const staged: { source: string; uri: string }[] = [];
  try {
    return send((source, id) => {
      const uri = stageForUpload(source, id);
      staged.push({ source, uri });
      return uri;
    });
  } catch (error) {
    for (const { source, uri } of staged) unstage(uri, source);
    throw error;
  }
}

export function moveOrCopy(from: string, to: string, mayMove: boolean) {
  if (mayMove) {
    try {
      fileStore.move(from, to);
      return;
    } catch {
      // Folders on different disks, for example.
    }
  }
  fileStore.copy(from, to);
}

/** Anything but a staged reference passes through unchanged. */
export function resolveStaged(address: string): string {
  const place = stagedPlace(address);
  return place ? fileStore.addressOf(place) : address;
}

export function isStaged(address: string): boolean {
  return stagedPlace(address) !== null;
}

/** Left behind by a picker, the camera or the recorder: it may be moved and deleted. */
export function isOwnTemp(address: string): boolean {
  return !isStaged(address) && fileStore.isTemporary(address);
}

export function fileExists(address: string): boolean {
  try {
    return fileStore.size(resolveStaged(address)) !== null;
  } catch {
    return false;
  }
}

/** The first that still exists, as views take it. */
export function liveLocalUri(...addresses: (string | null | undefined)[]): string | null {
  const existing = addresses.find((address) => address && fileExists(address));
  return existing ? resolveStaged(existing) : null;
}

function unstage(staged: string, source: string) {
  const place = stagedPlace(staged);
  if (!place) return;
  const before = fileStore.ownPlace(source);
  // A page's address for a file leads to it wherever it lies, so anywhere but here will do.
  if (before === place) fileStore.move(place, place.replace(FOLDERS.outbox, "cache"));
  else if (fileExists(source)) deleteQuietly(place);
  else moveOrCopy(place, before ?? source, true);
}

export function releaseStaged(address: string) {
  const place = stagedPlace(address);
  if (place) deleteQuietly(place);
}

export function dropTemp(address: string) {
  if (isOwnTemp(address)) deleteQuietly(address);
}

/** What pending uploads still need. */
export function stagedInUse(db: AppDatabase): { ids: string[]; uris: string[] } {
  const { id, localUri, spec } = pendingUploads;
  const rows = db.select({ id, localUri, spec }).from(pendingUploads).all();
  return {
    ids: rows.map((row) => row.id),
    uris: rows
      .flatMap((row) => [row.localUri, row.spec?.uri, row.spec?.thumb?.uri])
      .filter((uri) => typeof uri === "string"),
  };
}

/** Deletes the files that no upload needs any more, and answers how many. */
export function sweepOutbox({ ids, uris }: { ids: string[]; uris: string[] }): number {
  const needed = new Set(uris.map(stagedPlace));
  // Compressed and sealed copies and thumbnails are named after the upload too.
  const isNeeded = (name: string) =>
    needed.has(`${FOLDERS.outbox}/${name}`) || ids.some((id) => name.startsWith(id));
  const unneeded = stagedFiles().filter(({ name }) => !isNeeded(name));
  return unneeded.filter(({ name }) => deleteQuietly(`${FOLDERS.outbox}/${name}`)).length;
}

/** The app starts with this: a folder that can't be read must not keep it from that. */
function stagedFiles() {
  try {
    return fileStore.list(FOLDERS.outbox);
  } catch {
    return [];
  }
}

/** At sign-out. `clearOpened` removes the opened media. */
export function clearDeviceFiles() {
  for (const folder of [FOLDERS.outbox, FOLDERS.stickers, FOLDERS.files, FOLDERS.share])
    deleteQuietly(folder);
}

/** Only ever a file right inside the staging folder, whatever the address says. */
function stagedPlace(address: string): string | null {
  const own = address.startsWith(`${OUTBOX}/`) ? `documents/${address}` : fileStore.ownPlace(address);
  const name = own?.startsWith(`${FOLDERS.outbox}/`)
    ? own.slice(FOLDERS.outbox.length + 1)
    : MOVED_ADDRESS.exec(address)?.[1];
  return name && /^[\w-][\w.-]*$/.test(name) ? `${FOLDERS.outbox}/${name}` : null;
}

function deleteQuietly(place: string): boolean {
  try {
    fileStore.delete(place);
    return true;
  } catch {
    return false;
  }
}
