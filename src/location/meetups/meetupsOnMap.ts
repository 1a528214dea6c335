import type { AppDatabase } from "../../db/handle";
import { answersFor, type LiveMeetup, liveMeetups } from "../../db/meetupQueries";
import { getMessage } from "../../db/messageQueries";
import { withFocusedMeetup } from "../../foundation/rules/meetupRules";
import { MeetupContent } from "../../model/content";

/** Those that are on, and the one that the map was opened for. */
export function meetupsOnMap(
  db: AppDatabase,
  conversationId: string,
  now: number,
  focusedId?: string,
): LiveMeetup[] {
  const focused = focusedId ? meetupIn(db, conversationId, focusedId) : null;
  return withFocusedMeetup(liveMeetups(db, now, conversationId), focused);
}

function meetupIn(db: AppDatabase, conversationId: string, messageId: string): LiveMeetup | null {
  const message = getMessage(db, messageId);
  if (message?.conversationId !== conversationId || message.kind !== "meetup") return null;
  if (message.deletedAt !== null || message.hiddenLocally) return null;
  const content = MeetupContent.safeParse(message.content).data;
  const at = Date.parse(content?.at ?? "");
  return content && Number.isFinite(at) ? { message, content, at, answers: answersFor(db, messageId) } : null;
}
