import { openMediaComposer } from "../../media-edit/composeSession";
import { captureWithCamera, pickFromLibrary } from "../../media-edit/pickMedia";
import { openVideoNote } from "../../media-edit/videoNoteSession";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import type { ChatControls } from "../chatControls";
import type { AttachTools } from "./entries";

/** For the composer's choice to send them in HD. */
const KEPT = { keepOriginals: true };

export async function attachFromLibrary({ controls }: AttachTools) {
  await composeMedia(controls, await pickFromLibrary(KEPT));
}

export async function attachFromCamera({ controls }: AttachTools) {
  await composeMedia(controls, await captureWithCamera(KEPT));
}

export async function attachVideoNote({ controls }: AttachTools) {
  const hasSent = await openVideoNote(controls.id, { replyToId: controls.replyTarget()?.id });
  if (hasSent) controls.afterOwnSend();
}

/** The person looks them over before they go. */
export async function composeMedia(controls: ChatControls, items: readonly PickedMedia[]) {
  const hasSent = await openMediaComposer(controls.id, items, { replyToId: controls.replyTarget()?.id });
  if (hasSent) controls.afterOwnSend();
}
