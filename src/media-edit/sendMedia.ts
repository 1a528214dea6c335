import { type AlbumOptions, albumMessages } from "../media-pipeline/albumMessages";
import type { MediaToSend } from "../media-pipeline/pickedMedia";
import { stagingFor } from "../media-pipeline/staging";
import { getEngine } from "../sync/engineInUse";

/**
 * Hands photos and videos over for sending, and answers the messages' ids. All of them go, or none: then every file is
 * back in its place, so that the person can try again.
 */
export function sendMedia(
  conversationId: string,
  items: readonly MediaToSend[],
  options: AlbumOptions,
): string[] {
  const engine = getEngine();
  return stagingFor((stage) => engine.sendMessages(albumMessages(conversationId, items, options, stage)));
}
