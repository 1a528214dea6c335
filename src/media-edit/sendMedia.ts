import { type AlbumOptions, albumMessages } from "../media-pipeline/albumMessages";
import type { MediaToSend } from "../media-pipeline/pickedMedia";
import { stagingFor } from "../media-pipeline/staging";
import { send } from "../sync/send";

/**
 * Hands photos and videos over for sending, and answers the messages' ids. All of them go, or none: then every file is
 * back in its place, so that the person can try again. `meId` is who picked them.
 */
export function sendMedia(
  conversationId: string,
  items: readonly MediaToSend[],
  options: AlbumOptions,
  meId: string,
): string[] {
  return stagingFor((stage) => send(albumMessages(conversationId, items, options, stage), meId));
}
