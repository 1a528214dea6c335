import { NoRoomError } from "./fileContracts";
import { fileStore } from "./fileStore";

/**
 * Android takes no notice when the disk is full while it writes a picture: the file then holds the first part of it.
 * Answers the address of a whole one.
 */
export function wholeJpeg(uri: string): Promise<string> {
  return endingWith([0xff, 0xd9], uri);
}

/** The same for a PNG. */
export function wholePng(uri: string): Promise<string> {
  return endingWith([0x60, 0x82], uri);
}

async function endingWith(end: [number, number], uri: string): Promise<string> {
  const file = await fileStore.read(uri);
  const last = await file.read(Math.max(0, file.size - 2), 2);
  file.close();
  if (last[0] === end[0] && last[1] === end[1]) return uri;
  fileStore.delete(uri);
  throw new NoRoomError();
}
