/*
 * Turns a voice message into text and stores it in the message's row. A mark in the shared extras
 * shows that work is going on and keeps a second tap from starting it again. Recognition itself
 * waits in the queue of transcribe. Failures end as a toast and don't reach the caller.
 */
import { and, eq, isNull } from "drizzle-orm";
import { attachmentsOf } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import type { Message } from "../db/messageQueries";
import { messages } from "../db/schema/chats";
import { t } from "../foundation/i18n";
import { openFile, sealedMain } from "../media-pipeline/sealedMedia";
import { liveLocalUri } from "../media-pipeline/staging";
import { speech } from "../platform/speech";
import { toast } from "../ui/toast";
import { useMessageExtras } from "./messageExtras";
import { playableSeconds } from "./playableSeconds";
import { TranscribeError, type TranscribeProblem, transcribe } from "./transcribe";

export function canTranscribe(): boolean {
  return speech?.canRecognize() ?? false;
}

/** Writes what was said under a voice message, on this phone only. */
export async function transcribeNote(
  db: AppDatabase,
  { id, content }: Pick<Message, "id" | "content">,
  recognizer = speech,
) {
  const { transcribing, setTranscribing } = useMessageExtras.getState();
  const note = attachmentsOf(content)[0];
  // Nothing is awaited between this check and the mark below, so two calls can't both pass.
  if (!recognizer || !note || transcribing[id]) return;
  setTranscribing(id, true);
  try {
    // A live local copy is preferred, and only without one is the attachment opened.
    const address = liveLocalUri(note.localUri) ?? (await openFile(sealedMain(note) ?? note));
    // An unusable length becomes 0 and then null, for which transcribe assumes a minute. 5000 ms
    // stay 5000.
    const durationMs = 1000 * playableSeconds(note.durationMs) || null;
    const transcript = await transcribe(recognizer, address, durationMs);
    // The message may be deleted while it is heard, so the update itself checks for that.
    const isThere = and(eq(messages.id, id), isNull(messages.deletedAt));
    db.update(messages).set({ transcript }).where(isThere).run();
  } catch (error) {
    toast(transcribeProblemText(error), "error");
  } finally {
    // Also after a failure, or the mark would block another try.
    setTranscribing(id, false);
  }
}

function transcribeProblemText(error: unknown): string {
  // Errors from opening the file or from the database have no problem of their own and count as
  // "failed".
  const problem: TranscribeProblem = error instanceof TranscribeError ? error.problem : "failed";
  switch (problem) {
    case "permission":
      return t("Allow speech recognition for Tolvex in Settings to turn voice messages into text.");
    case "language":
      return t("Your phone is getting what it needs for your language. Try again in a minute.");
    case "nothing":
      return t("No words found in this voice message.");
    case "failed":
      return t("Couldn’t turn this voice message into text.");
  }
}
