import type { AppDatabase } from "../../db/handle";
import { forgetNotes, note, noted, notesUnder } from "../../db/notes";
import type { OpaqueContent } from "../../model/content";
import type { ScheduledMessageView } from "../../model/scheduled";

// What the person has written on this phone for later, and what they have cancelled. The service's list can hold anything.

export type TextInChat = Pick<ScheduledMessageView, "id" | "conversationId">;

export interface WrittenText {
  content: OpaqueContent;
  /** By the chat's time. */
  sealedAt: number;
  /** As the person wants it. The service could call anything due. */
  sendAt: number;
}

/** By chat and id. */
const WRITTEN = "scheduled:";
/** By id. */
const CANCELLED = "scheduledCancelled:";

export function keepWritten(db: AppDatabase, text: TextInChat, written: WrittenText) {
  note(db, keyOf(text), JSON.stringify(written));
}

export function writtenHere(db: AppDatabase, text: TextInChat): WrittenText | null {
  const kept = noted(db, keyOf(text));
  if (!kept) return null;
  const written: WrittenText | OpaqueContent = JSON.parse(kept);
  // Earlier versions kept the content alone.
  if ("sealedAt" in written) return written as WrittenText;
  return { content: written as OpaqueContent, sealedAt: 0, sendAt: 0 };
}

export function forgetWritten(db: AppDatabase, text: TextInChat) {
  forgetNotes(db, keyOf(text));
}

export function forgetWrittenBeside(db: AppDatabase, listed: TextInChat[]) {
  const known = new Set(listed.map(keyOf));
  const keys = [...notesUnder(db, WRITTEN).keys()].map((rest) => WRITTEN + rest);
  forgetNotes(db, ...keys.filter((key) => !known.has(key)));
}

function keyOf({ id, conversationId }: TextInChat) {
  return `${WRITTEN}${conversationId}:${id}`;
}

export function noteCancelled(db: AppDatabase, id: string) {
  note(db, CANCELLED + id);
}

export function forgetCancelled(db: AppDatabase, id: string) {
  forgetNotes(db, CANCELLED + id);
}

export function isCancelled(db: AppDatabase, id: string): boolean {
  return noted(db, CANCELLED + id) !== null;
}
