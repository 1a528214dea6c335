/*
 * Leads photos, videos and video notes from the library or camera into their composing screens.
 * Each way in notes the message being replied to, waits for the person, and passes both on.
 */
import type { Arrival } from "../../media-edit/compose/DraftEdits";
import { openMediaComposer } from "../../media-edit/composeSession";
import {
  captureWithCamera,
  type ImagePickerAsset,
  pickFromLibrary,
  prepareAssets,
} from "../../media-edit/pickMedia";
import { openVideoNote } from "../../media-edit/videoNoteSession";
import type { ChatControls } from "../chatControls";
import type { AttachTools } from "./entries";

export async function attachFromLibrary({ controls }: AttachTools) {
  // Read before the wait, as the reply may have changed by the time the picker closes.
  const replyToId = controls.replyToId();
  composeMedia(controls, await pickFromLibrary(), replyToId);
}

export async function attachFromCamera({ controls }: AttachTools) {
  const replyToId = controls.replyToId();
  composeMedia(controls, await captureWithCamera(controls.id), replyToId, { isTaken: true });
}

export async function attachVideoNote({ controls }: AttachTools) {
  const replyToId = controls.replyToId();
  // `afterOwnSend` follows only when the session ends with a truthy result.
  if (await openVideoNote(controls.id, { replyToId })) controls.afterOwnSend(replyToId);
}

/** The person looks them over before they go. */
export function composeMedia(
  { id }: Pick<ChatControls, "id">,
  assets: readonly ImagePickerAsset[],
  replyToId: string | null,
  { isTaken = false } = {},
) {
  // Preparing starts when `arrive` is called, and each item is handed over through `onReady`. The
  // count is known from the start.
  const arrive: Arrival = (onReady) => prepareAssets(assets, (item) => onReady({ ...item, isTaken }));
  openMediaComposer(id, { count: assets.length, arrive }, { replyToId });
}
