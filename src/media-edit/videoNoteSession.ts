import type { PickedMedia } from "../media-pipeline/pickedMedia";
import { editorSessions } from "./editorSessions";
import { withThumbnail } from "./pickMedia";
import { sendMedia } from "./sendMedia";

/** A round video message into a chat, from the first look into the camera to its sending. */
export interface VideoNoteSession {
  id: string;
  conversationId: string;
  replyToId: string | null;
}

export const VIDEO_NOTE_MAX_SECONDS = 60;

const sessions = editorSessions<VideoNoteSession>("/media/video-note");

/** Answers whether something was sent. */
export function openVideoNote(
  conversationId: string,
  { replyToId = null }: { replyToId?: string | null } = {},
): Promise<boolean> {
  return sessions.open({ conversationId, replyToId });
}

export const videoNoteSession = sessions.find;
export const closeVideoNoteSession = sessions.close;

export async function preparedRecording(uri: string, mime: string, durationMs: number): Promise<PickedMedia> {
  return { ...(await withThumbnail(uri, durationMs)), mime };
}

/** Answers the message's id. When it fails, the recording is where it was. */
export function sendVideoNote(
  { conversationId, replyToId }: VideoNoteSession,
  item: PickedMedia,
  meId: string,
): string {
  return sendMedia(conversationId, [{ ...item, round: true }], { replyToId }, meId)[0];
}
