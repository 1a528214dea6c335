import { NoRoomError } from "./fileContracts";
import { fileStore } from "./fileStore";

/**
 * Android takes no notice when the disk is full while it writes a picture: the file then holds the first part of it.
 * Answers the address of a whole one.
 */
export async function wholeJpeg(uri: string): Promise<string> {
  const file = await fileStore.read(uri);
  const [marker, end] = await file.read(Math.max(0, file.size - 2), 2);
  file.close();
  if (marker === 0xff && end === 0xd9) return uri;
  fileStore.delete(uri);
  throw new NoRoomError();
}
