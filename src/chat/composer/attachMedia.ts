import { openMediaComposer } from "../../media-edit/composeSession";
import { captureWithCamera, pickFromLibrary } from "../../media-edit/pickMedia";
import { openVideoNote } from "../../media-edit/videoNoteSession";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import type { ChatControls } from "../chatControls";
import type { AttachTools } from "./entries";

/** For the composer's choice to send them in HD. */
const KEPT = { keepOriginals: true };

export async function attachFromLibrary({ controls }: AttachTools) {
  const replyToId = controls.replyToId();
  await composeMedia(controls, await pickFromLibrary(KEPT), replyToId);
}

export async function attachFromCamera({ controls }: AttachTools) {
  const replyToId = controls.replyToId();
  await composeMedia(controls, await captureWithCamera(KEPT), replyToId);
}

export async function attachVideoNote({ controls }: AttachTools) {
  const replyToId = controls.replyToId();
  if (await openVideoNote(controls.id, { replyToId })) controls.afterOwnSend(replyToId);
}

/** The person looks them over before they go. */
export async function composeMedia(
  controls: ChatControls,
  items: readonly PickedMedia[],
  replyToId: string | null,
) {
  if (await openMediaComposer(controls.id, items, { replyToId })) controls.afterOwnSend(replyToId);
}
