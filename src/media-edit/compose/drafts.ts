import { sealsMedia } from "../../crypto/core";
import { db } from "../../db/connection";
import { msg, t } from "../../foundation/i18n";
import { itemsLabel } from "../../media-pipeline/albumLayout";
import { isEdited, NO_EDIT, type PhotoEdit } from "../../media-pipeline/photoEdit";
import type { MediaToSend, PickedMedia } from "../../media-pipeline/pickedMedia";
import { HD_IMAGE_EDGE, renderEdit, STANDARD_IMAGE_EDGE } from "../../media-pipeline/prepareImage";
import { isTooLarge, tooLargeText } from "../../media-pipeline/sizeLimit";
import { dropTemp } from "../../media-pipeline/staging";
import type { MadePicture } from "../../platform/fileContracts";
import { fileStore } from "../../platform/fileStore";
import { videoTools } from "../../platform/videoTools";
import type { ComposeSession } from "../composeSession";
import { sendMedia } from "../sendMedia";
import { hasOthers } from "./hasOthers";

export type ComposeDraft = PhotoDraft | VideoDraft;

interface AnyDraft {
  /** Tells two drafts of the same file apart. */
  key: string;
  /** They can open it one time. */
  viewOnce: boolean;
}

export interface PhotoDraft extends AnyDraft {
  kind: "image";
  picked: PickedPhoto;
  edit: PhotoEdit;
  /** The last picture that was made of an edit, which may be an older one. */
  rendered: { edit: PhotoEdit; photo: MadePicture } | null;
}

export interface VideoDraft extends AnyDraft {
  kind: "video";
  picked: PickedMedia;
}

/** Photos are always measured. */
type PickedPhoto = PickedMedia & MadePicture;

/** `renderEdit`, or what stands in for it. */
export type Render = (place: string, edit: PhotoEdit, longestEdge: number) => Promise<MadePicture>;

/** `before` counts those that were there already. */
export function draftsFor(items: readonly PickedMedia[], before = 0): ComposeDraft[] {
  return items.map((picked, place) => {
    const draft = { key: `${before + place}:${picked.uri}`, viewOnce: false };
    return picked.kind === "video"
      ? { ...draft, kind: "video", picked }
      : { ...draft, kind: "image", picked: picked as PickedPhoto, edit: NO_EDIT, rendered: null };
  });
}

/** Null while the picture of the newest edit is still to come. */
export function currentRender({ edit, rendered }: PhotoDraft): MadePicture | null {
  return rendered?.edit === edit ? rendered.photo : null;
}

/** What there is to see of it now. */
export function shownPhoto({ picked, edit, rendered }: PhotoDraft): MadePicture {
  return (isEdited(edit) && rendered?.photo) || picked;
}

export function sendLabel(drafts: readonly ComposeDraft[]): string {
  const once = drafts.filter(({ viewOnce }) => viewOnce).length;
  const videos = drafts.filter(({ kind }) => kind === "video").length;
  if (once === 1 && drafts.length === 1) {
    return videos === 1 ? t("Send a view-once video") : t("Send a view-once photo");
  }
  const label = t("Send {value}", { value: itemsLabel(drafts.length - videos, videos) });
  return once > 0 ? t("{label} ({once} view once)", { label, once }) : label;
}

interface SendOptions {
  /** Larger photos where there are any. */
  hd: boolean;
  caption: string;
  onProgress: (done: number, total: number) => void;
}

/** Answers the messages' ids. When it fails, nothing is sent and the drafts are as they were. */
export async function sendDrafts(
  {
    conversationId,
    replyToId,
    meId,
  }: Pick<ComposeSession, "conversationId" | "replyToId"> & { meId: string },
  drafts: readonly ComposeDraft[],
  { hd, caption, onProgress }: SendOptions,
  render: Render = renderEdit,
): Promise<string[]> {
  if (drafts.some(({ viewOnce }) => viewOnce)) {
    // It is gone once it was sent, and the sender can't open it either.
    if (!hasOthers(db, conversationId)) throw new Error(msg("Nobody else is in this chat to open it."));
    if (!(await sealsMedia(conversationId))) {
      throw new Error(msg("View once only works where messages are end-to-end encrypted."));
    }
  }
  refuseTooLarge(drafts);
  const total = drafts.filter(photoToEdit).length;
  let done = 0;
  const made: string[] = [];
  const items: MediaToSend[] = [];
  try {
    for (const draft of drafts) {
      const { viewOnce } = draft;
      const photo = photoToEdit(draft);
      if (!photo) {
        items.push({ ...draft.picked, viewOnce });
        continue;
      }
      const { uri, width, height } = await photoForSending(photo, hd, render);
      if (!filesOf(draft).includes(uri)) made.push(uri);
      items.push({ kind: "image", mime: "image/jpeg", uri, width, height, viewOnce });
      onProgress(++done, total);
    }
    return sendMedia(conversationId, items, { caption, replyToId }, meId);
  } finally {
    // What was sent has been moved away.
    made.forEach(dropTemp);
  }
}

/** Null for what goes as it was picked: of a GIF, any edit would leave one picture. */
export function photoToEdit(draft: ComposeDraft): PhotoDraft | null {
  return draft.kind === "image" && !draft.picked.isMoving ? draft : null;
}

/** What nothing makes smaller on its way, the service would refuse for good. */
function refuseTooLarge(drafts: readonly ComposeDraft[]) {
  for (const { kind, picked } of drafts.filter((draft) => !photoToEdit(draft))) {
    if (kind === "video" && videoTools.makesSmaller) continue;
    if (isTooLarge(fileStore.size(picked.uri) ?? 0)) {
      throw new Error(tooLargeText([kind === "video" ? t("Video") : t("GIF")]));
    }
  }
}

export async function photoForSending(
  draft: PhotoDraft,
  hd: boolean,
  render: Render = renderEdit,
): Promise<MadePicture> {
  const { picked, edit } = draft;
  if (hd && picked.original) {
    // A phone may have too little memory for it. The standard photo is better than none.
    const large = await render(picked.original.uri, edit, HD_IMAGE_EDGE).catch(() => null);
    if (large) return large;
  }
  if (!isEdited(edit)) return picked;
  return currentRender(draft) ?? render(picked.uri, edit, STANDARD_IMAGE_EDGE);
}

/** Only what the app itself has left in its cache, never a picture in the phone's gallery. */
export function dropDraftFiles(drafts: readonly ComposeDraft[]) {
  drafts.flatMap(filesOf).forEach(dropTemp);
}

function filesOf(draft: ComposeDraft): string[] {
  const { uri, original, thumbUri } = draft.picked;
  const rendered = draft.kind === "image" ? draft.rendered?.photo.uri : null;
  return [uri, original?.uri, thumbUri, rendered].filter((file) => typeof file === "string");
}
