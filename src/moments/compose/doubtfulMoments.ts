import type { AppDatabase } from "../../db/handle";
import { forgetNotes, note, notesUnder } from "../../db/notes";
import { removeMoment } from "../removeMoment";

// Moments that went out without an answer. They may be there for a day, though the person was told that they could not
// be shared, and nobody could delete them here: their keys are gone with the composer, or with the app.

const PREFIX = "moments:doubtful:";

/** A composer may still get an answer for these, or send them again. */
const inHand = new Set<string>();

export function noteDoubt(db: AppDatabase, momentId: string) {
  inHand.add(momentId);
  note(db, PREFIX + momentId);
}

export function endDoubt(db: AppDatabase, momentId: string) {
  inHand.delete(momentId);
  forgetNotes(db, PREFIX + momentId);
}

/** Nobody waits for it any longer. */
export function letGo(momentId: string) {
  inHand.delete(momentId);
}

/** What can't be taken back now waits for the next connection. */
export async function takeBackDoubtful(db: AppDatabase) {
  const ids = [...notesUnder(db, PREFIX).keys()].filter((id) => !inHand.has(id));
  for (const id of ids) await takeBack(db, id);
}

export async function takeBack(db: AppDatabase, momentId: string) {
  await removeMoment(momentId);
  endDoubt(db, momentId);
}
