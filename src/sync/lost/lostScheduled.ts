import type { AppDatabase } from "../../db/handle";
import { forgetNotes, note, noted } from "../../db/notes";

// A service that went back to an older state lacks the texts that were given to it since, to be sent at their time. The
// note stands in the database until its list of them is here, since the app may end before.

const KEY = "scheduledAreLost";

export function noteLostScheduled(db: AppDatabase) {
  note(db, KEY);
}

export function areScheduledLost(db: AppDatabase): boolean {
  return noted(db, KEY) !== null;
}

export function forgetLostScheduled(db: AppDatabase) {
  forgetNotes(db, KEY);
}
