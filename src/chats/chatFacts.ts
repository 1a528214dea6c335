import type { ChatRights } from "../db/chatRights";
import type { Conversation } from "../db/conversationQueries";
import type { ConversationMember, User } from "../db/peopleQueries";

/** Without what changes with every message: whoever reads it is drawn again each time. */
export type SteadyChat = Omit<
  Conversation,
  "lastSeq" | "cursorSeq" | "oldestSeq" | "lastMessageAt" | "myReadSeq" | "updatedAt"
>;
/** Without how far each has read. */
export type SteadyMember = Omit<ConversationMember, "deliveredSeq" | "readSeq">;

/** What the database says of the chat now. */
export interface ChatFacts {
  conversation: SteadyChat | undefined;
  /** Those who left included. */
  members: readonly SteadyMember[];
  activeMemberIds: readonly string[];
  usersById: ReadonlyMap<string, User>;
  /** In a direct chat. */
  otherUser: User | undefined;
  title: string;
  isGroup: boolean;
  /** All chats are up to date, and this is none of them. */
  isMissing: boolean;
  /** I am not in it, or the other person's account is deleted or blocked. */
  isReadOnly: boolean;
  rights: ChatRights;
}
