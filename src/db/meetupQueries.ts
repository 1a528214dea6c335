import { and, asc, eq, isNull, sql } from "drizzle-orm";
import { isMeetupLive } from "../foundation/rules/meetupRules";
import { MeetupContent, type RsvpState } from "../model/content";
import { rsvpOf } from "../model/contentRules";
import { oneOf } from "./batches";
import type { AppDatabase } from "./handle";
import type { Message } from "./messageQueries";
import { conversations, messages, reactions } from "./schema/chats";

type MeetupAnswers = Record<string, RsvpState>;

export interface LiveMeetup {
  message: Message;
  content: MeetupContent;
  /** When people meet. */
  at: number;
  /** By user id. */
  answers: MeetupAnswers;
}

/** The soonest first, of one chat or of all. */
export function liveMeetups(db: AppDatabase, now = Date.now(), conversationId?: string): LiveMeetup[] {
  const live = meetupMessages(db, conversationId).flatMap((message) => {
    const at = Date.parse(String(message.content.at));
    const content = isMeetupLive(at, now) ? MeetupContent.safeParse(message.content).data : undefined;
    return content ? [{ message, content, at }] : [];
  });
  if (live.length === 0) return [];
  const answers = answersByMessage(
    db,
    live.map(({ message }) => message.id),
  );
  return live
    .map((meetup) => ({ ...meetup, answers: answers.get(meetup.message.id) ?? {} }))
    .sort((a, b) => a.at - b.at);
}

/** By user id: what each person answered last. */
export function answersFor(db: AppDatabase, messageId: string): MeetupAnswers {
  return answersByMessage(db, [messageId]).get(messageId) ?? {};
}

function meetupMessages(db: AppDatabase, conversationId: string | undefined): Message[] {
  const rows = db
    .select({ message: messages })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(
      and(
        sql`${messages.kind} = 'meetup'`, // as the index on meetups has it
        isNull(messages.deletedAt),
        // Without the plus, SQLite takes the index that holds every message on show.
        sql`+${messages.hiddenLocally} = 0`,
        eq(conversations.left, false),
        // The plus keeps SQLite to that index: a chat has few meetups among many messages.
        conversationId === undefined ? undefined : sql`+${messages.conversationId} = ${conversationId}`,
      ),
    )
    .all();
  return rows.map(({ message }) => message);
}

function answersByMessage(db: AppDatabase, messageIds: string[]): Map<string, MeetupAnswers> {
  const rows = db
    .select()
    .from(reactions)
    .where(oneOf(reactions.messageId, messageIds))
    .orderBy(asc(reactions.createdAt))
    .all();
  const answers = new Map<string, MeetupAnswers>();
  for (const { messageId, userId, emoji } of rows) {
    const answer = rsvpOf(emoji);
    if (answer) answers.set(messageId, { ...answers.get(messageId), [userId]: answer });
  }
  return answers;
}
