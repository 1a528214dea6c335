/*
 * Lets tests write and read whole files through the same file store as the app; writing answers
 * the file's address, not its place.
 */
import { fileStore } from "../../platform/fileStore";

export async function writeFile(place: string, content: Uint8Array | string): Promise<string> {
  const file = await fileStore.write(place);
  await file.append(Buffer.from(content));
  await file.finish();
  return fileStore.addressOf(place);
}

export async function readFile(place: string): Promise<Uint8Array> {
  const file = await fileStore.read(place);
  const content = await file.read(0, file.size);
  file.close();
  return content;
}
