import type { Conversation } from "../conversationQueries";
import type { AppDatabase } from "../handle";
import type { Message } from "../messageQueries";
import type { ConversationMember } from "../peopleQueries";
import { conversationMembers, conversations, messages, reactions } from "../schema/chats";
import { chatReaders } from "../schema/encryption";

// Rows with everything filled in that a test doesn't care about. Times and numbers are small, so that they can be read.

export const ME = "00000000-0000-7000-8000-0000000000a1";
export const ANA = "00000000-0000-7000-8000-0000000000a2";
export const BEN = "00000000-0000-7000-8000-0000000000a3";

/** Somebody has written in it. */
export function addChat(db: AppDatabase, id: string, chat: Partial<Conversation> = {}) {
  db.insert(conversations)
    .values({ id, kind: "direct", createdAt: 1, updatedAt: 1, lastSeq: 1, ...chat })
    .run();
}

export function addMember(
  db: AppDatabase,
  conversationId: string,
  userId: string,
  member: Partial<ConversationMember> = {},
) {
  const row = { conversationId, userId, joinedAt: 1, ...member };
  db.insert(conversationMembers).values(row).run();
  db.insert(chatReaders).values({ conversationId, userId, since: row.joinedAt, until: member.leftAt }).run();
}

/** A text of Ana's in the chat "chat". Without a number it is pending. */
export function addMessage(db: AppDatabase, id: string, seq: number | null, message: Partial<Message> = {}) {
  db.insert(messages)
    .values({
      ...{ id, seq, conversationId: "chat", senderId: ANA, kind: "text", clientTs: seq ?? 1000 },
      content: { type: "text", text: id },
      ...message,
    })
    .run();
}

export function addReaction(
  db: AppDatabase,
  messageId: string,
  userId: string,
  emoji: string,
  createdAt: number,
) {
  db.insert(reactions).values({ messageId, userId, emoji, createdAt }).run();
}
