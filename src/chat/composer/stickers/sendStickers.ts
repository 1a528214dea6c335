/*
 * Sends the three kinds of sticker through the chat's controls: built-in ones, the person's own,
 * and GIFs. The last two need a staged file, so they can fail, and tell so in a toast. Only the
 * GIF has to wait, so only there can the account change before the message goes out.
 */
import { accountInUse } from "../../../foundation/accountInUse";
import { errorMessage } from "../../../foundation/errorMessage";
import { t } from "../../../foundation/i18n";
import { usePrefsStore } from "../../../foundation/prefs";
import { type MySticker, withRecentSticker } from "../../../foundation/rules/stickerValues";
import { releaseStaged, stagingFor } from "../../../media-pipeline/staging";
import type { GifView } from "../../../model/media";
import { builtInStickerMessage, ownStickerMessage } from "../../../stickers/chatStickers";
import { gifMessage, stageGif } from "../../../stickers/gifs";
import type { Sticker } from "../../../ui/art";
import { toast } from "../../../ui/toast";
import type { ChatControls } from "../../chatControls";

export function sendSticker(controls: ChatControls, sticker: Sticker) {
  controls.send(builtInStickerMessage(sticker));
  // Read at the moment of sending, so that the new list builds on the latest one.
  const { recentStickers, set } = usePrefsStore.getState();
  set({ recentStickers: withRecentSticker(recentStickers, sticker.id) });
}

export function sendMySticker(controls: ChatControls, sticker: MySticker) {
  try {
    stagingFor((stage) => controls.send(ownStickerMessage(sticker, stage)));
  } catch (error) {
    toast(errorMessage(error), "error"); // a full disk, mostly
  }
}

/** Its full picture comes first, which may take a while. */
export async function sendGif(controls: ChatControls, gif: GifView) {
  // Both are taken before the wait: the account may change while the picture loads, and the reply
  // should be the one chosen at the tap.
  const { isCurrent } = accountInUse();
  const replyToId = controls.replyToId();
  const staged = await stageGif(gif).catch(() => null);
  if (!staged) {
    toast(t("Could not get that GIF"), "error");
    return;
  }
  // Under another account the message must not go out, so its file is given up without a toast.
  if (!isCurrent()) {
    releaseStaged(staged.uri);
    return;
  }
  try {
    controls.send(gifMessage(staged), replyToId);
  } catch (error) {
    // Only a failed send releases the file here; after a good one the message still refers to it.
    releaseStaged(staged.uri);
    toast(errorMessage(error), "error");
  }
}
