import {
  and,
  asc,
  count,
  desc,
  eq,
  getTableColumns,
  gt,
  isNotNull,
  isNull,
  max,
  ne,
  notInArray,
  sql,
} from "drizzle-orm";
import type { AppDatabase } from "./handle";
import { given, isOneOfGiven, prepared } from "./prepared";
import { rowReader } from "./rowReader";
import { messages, pins, reactions } from "./schema/chats";

export type Message = typeof messages.$inferSelect;
export type Reaction = typeof reactions.$inferSelect;
export type Pin = typeof pins.$inferSelect;

export interface MessageEntry {
  message: Message;
  /** Oldest first; poll votes and meetup answers are among them. */
  reactions: Reaction[];
  /** The message that this one answers, also when it is deleted, hidden or from another chat. */
  replyTo: Message | null;
}

/** Where a message stands in its chat's order. */
export type MessagePlace = Pick<Message, "place" | "clientTs">;

const NEWEST: MessagePlace = { place: Number.MAX_SAFE_INTEGER, clientTs: Number.MAX_SAFE_INTEGER };

interface MessagePage {
  limit: number;
  offset?: number;
  /** The newest place on the page. */
  upTo?: MessagePlace;
}

/** Three statements, however long the page is. */
export function listMessages(
  db: AppDatabase,
  conversationId: string,
  { limit, offset = 0, upTo = NEWEST }: MessagePage,
): MessageEntry[] {
  const { place, clientTs } = upTo;
  const page = pageOfChat(db).values({ conversationId, limit, offset, place, clientTs }).map(readMessage);
  if (page.length === 0) return [];

  const reactionsByMessage = new Map<string, Reaction[]>();
  const ids = JSON.stringify(page.map(({ id }) => id));
  for (const reaction of reactionsOf(db).values({ ids }).map(readReaction)) {
    const sameMessage = reactionsByMessage.get(reaction.messageId);
    if (sameMessage) sameMessage.push(reaction);
    else reactionsByMessage.set(reaction.messageId, [reaction]);
  }
  const replyIds = new Set(page.map(({ replyToId }) => replyToId).filter(Boolean));
  const repliedTo =
    replyIds.size > 0
      ? messagesByIds(db)
          .values({ ids: JSON.stringify([...replyIds]) })
          .map(readMessage)
      : [];
  const repliedToById = new Map(repliedTo.map((message) => [message.id, message]));

  return page.map((message) => ({
    message,
    reactions: reactionsByMessage.get(message.id) ?? [],
    replyTo: (message.replyToId && repliedToById.get(message.replyToId)) || null,
  }));
}

export function getMessage(db: AppDatabase, messageId: string): Message | undefined {
  return messageById(db).get({ messageId });
}

/** Oldest first. */
export function listReactions(db: AppDatabase, messageId: string): Reaction[] {
  return reactionsOf(db)
    .values({ ids: JSON.stringify([messageId]) })
    .map(readReaction);
}

/** The number of the last stored message that has one, hidden ones included; 0 without any. */
export function newestSeq(db: AppDatabase, conversationId: string): number {
  return lastNumber(db).get({ conversationId })?.seq ?? 0;
}

/** How many messages a page must hold to reach this one: 1 for the newest. Null when the chat doesn't show it. */
export function messagePosition(db: AppDatabase, conversationId: string, messageId: string): number | null {
  const message = getMessage(db, messageId);
  if (!message || message.conversationId !== conversationId || message.hiddenLocally) return null;
  return countFromPlace(db, conversationId, message);
}

/** How many messages the chat shows from a place on, also when the one that stood there is gone. */
export function countFromPlace(
  db: AppDatabase,
  conversationId: string,
  { place, clientTs }: MessagePlace,
): number {
  return countFrom(db).get({ conversationId, place, clientTs })?.count ?? 0;
}

/** The place so many messages further towards the newest one; null when there are not so many. */
export function placeAfter(
  db: AppDatabase,
  conversationId: string,
  { place, clientTs }: MessagePlace,
  steps: number,
): MessagePlace | null {
  return newerPlace(db).get({ conversationId, place, clientTs, skipped: steps - 1 }) ?? null;
}

export function firstUnreadMessageId(
  db: AppDatabase,
  conversationId: string,
  readSeq: number,
  myUserId: string,
): string | null {
  return firstFromOthers(db).get({ conversationId, readSeq, myUserId })?.id ?? null;
}

/** Newest pin first, without those whose message is gone. */
export function listPins(db: AppDatabase, conversationId: string): { pin: Pin; message: Message }[] {
  return shownPins(db).all({ conversationId });
}

/** For the limit of pins, towards which those count too that are not shown. */
export function countPins(db: AppDatabase, conversationId: string): number {
  return pinCount(db).get({ conversationId })?.count ?? 0;
}

/** Last starred first, of one chat or of all. */
export function listStarred(db: AppDatabase, conversationId?: string): Message[] {
  return db
    .select()
    .from(messages)
    .where(
      and(
        isNotNull(messages.starredAt),
        isNull(messages.deletedAt),
        isShown,
        // The plus keeps SQLite to the index on stars: a chat has few among many messages.
        conversationId === undefined ? undefined : sql`+${messages.conversationId} = ${conversationId}`,
      ),
    )
    .orderBy(desc(messages.starredAt))
    .all();
}

const readMessage = rowReader(getTableColumns(messages));
const readReaction = rowReader(getTableColumns(reactions));

const isShown = eq(messages.hiddenLocally, false);
const isShownInChat = and(eq(messages.conversationId, given("conversationId")), isShown);

// The first half of these says nothing new, but lets the index find the place.
const isUpToGiven = sql`${messages.place} <= ${given("place")}
  and (${messages.place}, ${messages.clientTs}) <= (${given("place")}, ${given("clientTs")})`;
const isAfterGiven = sql`${messages.place} >= ${given("place")}
  and (${messages.place}, ${messages.clientTs}) > (${given("place")}, ${given("clientTs")})`;

const pageOfChat = prepared((db) =>
  db
    .select()
    .from(messages)
    .where(and(isShownInChat, isUpToGiven))
    .orderBy(desc(messages.place), desc(messages.clientTs))
    .limit(given("limit"))
    .offset(given("offset"))
    .prepare(),
);

const reactionsOf = prepared((db) =>
  db
    .select()
    .from(reactions)
    .where(isOneOfGiven(reactions.messageId, "ids"))
    .orderBy(asc(reactions.createdAt))
    .prepare(),
);

const messageById = prepared((db) =>
  db
    .select()
    .from(messages)
    .where(eq(messages.id, given("messageId")))
    .prepare(),
);

const messagesByIds = prepared((db) =>
  db.select().from(messages).where(isOneOfGiven(messages.id, "ids")).prepare(),
);

const lastNumber = prepared((db) =>
  db
    .select({ seq: max(messages.seq) })
    .from(messages)
    .where(eq(messages.conversationId, given("conversationId")))
    .prepare(),
);

const newerPlace = prepared((db) =>
  db
    .select({ place: messages.place, clientTs: messages.clientTs })
    .from(messages)
    .where(and(isShownInChat, isAfterGiven))
    .orderBy(asc(messages.place), asc(messages.clientTs))
    .limit(1)
    .offset(given("skipped"))
    .prepare(),
);

const countFrom = prepared((db) => {
  // The first half says nothing new, but lets the index end the search.
  const isAtLeastAsNew = sql`${messages.place} >= ${given("place")}
    and (${messages.place}, ${messages.clientTs}) >= (${given("place")}, ${given("clientTs")})`;
  return db.select({ count: count() }).from(messages).where(and(isShownInChat, isAtLeastAsNew)).prepare();
});

const firstFromOthers = prepared((db) =>
  db
    .select({ id: messages.id })
    .from(messages)
    .where(
      and(
        isShownInChat,
        gt(messages.seq, given("readSeq")),
        ne(messages.senderId, given("myUserId")),
        notInArray(messages.kind, ["system", "call"]),
        isNull(messages.deletedAt),
      ),
    )
    .orderBy(asc(messages.seq))
    .limit(1)
    .prepare(),
);

const shownPins = prepared((db) =>
  db
    .select({ pin: pins, message: messages })
    .from(pins)
    .innerJoin(messages, eq(messages.id, pins.messageId))
    .where(and(eq(pins.conversationId, given("conversationId")), isNull(messages.deletedAt), isShown))
    .orderBy(desc(pins.pinnedAt))
    .prepare(),
);

const pinCount = prepared((db) =>
  db
    .select({ count: count() })
    .from(pins)
    .where(eq(pins.conversationId, given("conversationId")))
    .prepare(),
);
