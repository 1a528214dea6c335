/**
 * Where a file is: in the app's own short form, "documents/…" or "cache/…", or at any address that a picker, a
 * camera or another library gives. The short form stays true when the system moves the app's folders.
 */
export type FilePlace = string;

/** Files of any size. What a function writes to, it may only be told in the short form. */
export interface FileStore {
  /** For views, players and other libraries. */
  addressOf(place: FilePlace): string;
  /** The short form, or null when the file lies outside the app's folders. */
  ownPlace(place: FilePlace): FilePlace | null;
  /** Left here by a picker, a camera or the app itself for a while: it may be moved and deleted. */
  isTemporary(place: FilePlace): boolean;

  /** In bytes; null when there is no such file. */
  size(place: FilePlace): number | null;
  /** All files in the folder and the folders in it; none when it does not exist. */
  list(folder: FilePlace): ListedFile[];
  /** The names of the files right inside the folder. */
  names(folder: FilePlace): string[];

  // These replace what is there, and make missing folders.
  copy(from: FilePlace, to: FilePlace): void;
  move(from: FilePlace, to: FilePlace): void;
  /** A file or a whole folder; a missing one is no failure. */
  delete(place: FilePlace): void;

  read(place: FilePlace): Promise<FileReading>;
  write(place: FilePlace): Promise<FileWriting>;
  /** Writes over parts of a file, which keeps its length. */
  patch(place: FilePlace, patches: readonly Patch[]): Promise<void>;
  /** Ends once all that lies here by now is still there after a restart. */
  saved(): Promise<unknown>;
}

export interface ListedFile {
  /** From the listed folder on, with "/" between folders. */
  name: string;
  readonly size: number;
  /** In ms. */
  readonly modifiedAt: number;
}

export interface Patch {
  offset: number;
  bytes: Uint8Array;
}

export interface FileReading {
  size: number;
  read(offset: number, length: number): Promise<Uint8Array>;
  close(): void;
}

/** The file is there only after `finish`. */
export interface FileWriting {
  /** The bytes may be used again once this has ended. */
  append(bytes: Uint8Array): Promise<void>;
  finish(): Promise<void>;
  /** Gives it up and leaves nothing behind. */
  cancel(): void;
}

export interface TransferWatch {
  /** `moved` of `total` bytes; 0 where the total isn't known. */
  onProgress(moved: number, total: number): void;
  /** Ends the transfer, which then fails. */
  signal: AbortSignal;
}

export interface FileTransfer {
  /** Posts the bare bytes. Whatever the service answers is a result; it fails only where no answer came. */
  upload(
    place: FilePlace,
    url: string,
    headers: Record<string, string>,
    watch: TransferWatch,
  ): Promise<{ status: number; body: string }>;
  /** Fails unless the answer is a success, and then leaves nothing at the place. */
  download(url: string, headers: Record<string, string>, to: FilePlace, watch: TransferWatch): Promise<void>;
}

/** The copies that picture views keep of what they have shown from the network. */
export interface PictureCache {
  forget(address: string): Promise<void>;
  clear(): Promise<void>;
}

/** Where the app lays what it makes for a moment: nothing in here outlives its process. */
export const PASSING = "cache/passing";

/** Ends the name of a file that is being written; a crash may leave it behind. */
export const UNFINISHED = ".part";
/** Ends the name of a file that is of use only while another one is made of it. */
export const DOWNLOADED = ".download";
/** Ends the name of a file that is of use only while it is uploaded. */
export const SEALED = ".sealed";

export function isWorkFile(name: string): boolean {
  return [UNFINISHED, DOWNLOADED, SEALED].some((ending) => name.endsWith(ending));
}

/** Says it as the person reads it elsewhere, so that it is translated too. */
export class NoRoomError extends Error {
  override readonly name = "NoRoomError";

  constructor() {
    super("Your phone's storage is full");
  }
}

/** A picture that was made here. */
export interface MadePicture {
  uri: string;
  width: number;
  height: number;
}

export interface Cut {
  originX: number;
  originY: number;
  width: number;
  height: number;
}

/** What to do with a picture once its size is known: first the cut, then the scaling. */
export interface PicturePlan {
  cut: Cut | null;
  /** One side is enough, the other follows. */
  size: { width?: number; height?: number } | null;
}

/** JPEGs have `JPEG_QUALITY` unless another one, from 0 to 1, is asked for. */
export interface PictureScaler {
  /**
   * A JPEG in the cache, turned clockwise by so many degrees, then treated as `plan` says for its size by then. With a
   * `longestEdge` no more than that is made of the picture to begin with.
   */
  edit(
    place: FilePlace,
    rotation: number,
    plan: (width: number, height: number) => PicturePlan,
    longestEdge?: number,
    quality?: number,
  ): Promise<MadePicture>;
  /** A JPEG in the cache, no longer than `longestEdge` on any side. Fails for what is no picture. */
  toJpeg(place: FilePlace, longestEdge: number, quality?: number): Promise<MadePicture>;
  /** The middle of the picture as a JPEG in the cache, made larger or smaller to exactly this size. */
  toShape(place: FilePlace, width: number, height: number, quality?: number): Promise<MadePicture>;
  /** The square in the middle as a PNG in the cache, made larger or smaller to this edge. */
  toSquarePng(place: FilePlace, edge: number): Promise<MadePicture>;
}

/** Finds what a photo shows. */
export interface SubjectCutter {
  /** Gets ready, so that the first photo takes no longer than the others. */
  prepare?(): Promise<unknown>;
  /** The photo's subject without its background; null when it finds none. */
  cutOut?(jpeg: string): Promise<MadePicture | null>;
}

/** Smaller than the eye can tell on a phone's screen. */
export const JPEG_QUALITY = 0.85;

/** The largest part in the middle that has this shape. */
export function middleCut(width: number, height: number, ratio: number): Cut {
  const cutWidth = Math.max(1, Math.floor(Math.min(width, height * ratio)));
  const cutHeight = Math.max(1, Math.floor(Math.min(height, width / ratio)));
  return {
    originX: Math.floor((width - cutWidth) / 2),
    originY: Math.floor((height - cutHeight) / 2),
    width: cutWidth,
    height: cutHeight,
  };
}

export interface VideoTools {
  /** A picture of its beginning, in the cache. Fails for what is no video. */
  thumbnail(uri: string): Promise<MadePicture & { durationMs: number | null }>;
  /** Answers the address of a smaller copy, or null where nothing makes one. */
  compress(uri: string, onProgress: (fraction: number) => void): Promise<string | null>;
  makesSmaller: boolean;
  canTrimVideos: boolean;
  /** A copy of a part of it. Cuts lie where the video allows them, so it may be a little longer. */
  trimVideo(uri: string, startMs: number, endMs: number): Promise<string>;
}

/** Makes pictures of what is drawn. */
export interface ViewCamera {
  /** A view this many times smaller, in points, gives a picture of so many pixels. */
  pixelsPerPoint: number;
  /** Answers the address of a JPEG in the cache. The view need not be in sight. */
  take(view: unknown): Promise<string>;
}
