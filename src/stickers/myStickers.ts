import { usePrefsStore } from "../foundation/prefs";
import { MAX_MY_STICKERS, type MySticker } from "../foundation/rules/stickerValues";
import { FOLDERS } from "../media-pipeline/accountFolders";
import { extensionOf } from "../media-pipeline/fileNames";
import { uuidv7 } from "../model/ids";
import { fileStore } from "../platform/fileStore";

/** Where a sticker's picture lies. */
export function stickerFile({ file }: Pick<MySticker, "file">): string {
  return `${FOLDERS.stickers}/${file}`;
}

/** The same, as views take it. */
export function stickerUri(sticker: Pick<MySticker, "file">): string {
  return fileStore.addressOf(stickerFile(sticker));
}

const MIMES: Record<string, string> = { jpg: "image/jpeg", webp: "image/webp", gif: "image/gif" };

export function stickerMime({ file }: Pick<MySticker, "file">): string {
  return MIMES[extensionOf(file)] ?? "image/png";
}

/** Copies the picture to the person's own stickers, as the first of them. */
export function keepSticker({
  uri,
  width,
  height,
}: {
  uri: string;
  width: number;
  height: number;
}): MySticker {
  const id = uuidv7();
  const ending = extensionOf(fileStore.ownPlace(uri) ?? uri);
  const sticker = { id, file: `${id}.${Object.hasOwn(MIMES, ending) ? ending : "png"}`, width, height };
  try {
    fileStore.copy(uri, stickerFile(sticker));
  } catch (error) {
    deleteFile(sticker); // a full disk may have taken a part of it
    throw error;
  }
  addMyStickers([sticker]);
  return sticker;
}

/** Newest first. The oldest make room, and stay in the backup. */
export function addMyStickers(stickers: MySticker[]) {
  const { myStickers, set } = usePrefsStore.getState();
  const all = [...stickers, ...myStickers];
  set({ myStickers: all.slice(0, MAX_MY_STICKERS) });
  for (const pushedOut of all.slice(MAX_MY_STICKERS)) deleteFile(pushedOut);
}

export function deleteSticker(id: string) {
  const { myStickers, goneStickers, set } = usePrefsStore.getState();
  const sticker = myStickers.find((one) => one.id === id);
  if (!sticker) return;
  const blob = sticker.backup?.blob;
  set({
    myStickers: myStickers.filter((one) => one !== sticker),
    ...(blob && { goneStickers: [...goneStickers, { id, blob }] }),
  });
  deleteFile(sticker);
}

function deleteFile(sticker: MySticker) {
  try {
    fileStore.delete(stickerFile(sticker));
  } catch {
    // It stays and costs space only.
  }
}
