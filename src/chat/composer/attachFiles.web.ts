import { t } from "../../foundation/i18n";
import { mimeFromName } from "../../media-pipeline/fileNames";
import { oneLine } from "../../model/fileName";
import { hold } from "../../platform/fileStore.web";
import { confirm } from "../../ui/ask";
import type { ChatControls } from "../chatControls";
import { composeMedia } from "./attachMedia";
import { sendFiles } from "./sendFiles";

/**
 * Photos and videos are looked over first, everything else goes as it is. Of photos that browsers can't show, the person
 * is asked before.
 */
export async function attachFiles(controls: ChatControls, chatTitle: string, files: readonly File[]) {
  const replyToId = controls.replyToId();
  const picked: Awaited<ReturnType<typeof asPicked>>[] = [];
  // One after the other: each photo is decoded, which takes tens of megabytes.
  for (const file of files) picked.push(await asPicked(file));
  const others: File[] = [];
  for (const file of files.filter((_, index) => picked[index] === null)) {
    if (!mimeOf(file).startsWith("image/") || (await isMeant(file, chatTitle))) others.push(file);
  }
  if (others.length > 0) {
    sendFiles(
      controls,
      others.map((file) => ({
        uri: hold(file),
        name: file.name || "file",
        mime: mimeOf(file),
        size: file.size,
      })),
      replyToId,
    );
  }
  const assets = picked.filter((asset) => asset !== null);
  composeMedia(controls, assets, replyToId);
}

function mimeOf({ type, name }: File): string {
  return type || mimeFromName(name);
}

/** By then the person may be in another chat. */
function isMeant({ name }: File, chatTitle: string): Promise<boolean> {
  return confirm({
    title: t("Send {value}", { value: oneLine(name) }),
    message: chatTitle,
    action: t("Send"),
  });
}

/** As the picker would give it; null for what is neither a photo nor a video. */
async function asPicked(file: File) {
  const isVideo = file.type.startsWith("video/");
  const size = isVideo ? { width: 0, height: 0 } : await photoSize(file);
  if (!size) return null;
  const type = isVideo ? "video" : "image";
  return { uri: URL.createObjectURL(file), file, type, mimeType: file.type, ...size } as const;
}

async function photoSize(file: File) {
  if (!file.type.startsWith("image/")) return null;
  const picture = await createImageBitmap(file).catch(() => null);
  if (!picture) return null;
  const { width, height } = picture;
  picture.close(); // it has no size any more
  return { width, height };
}
