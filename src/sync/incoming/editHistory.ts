import { eq } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { messageEdits, type messages } from "../../db/schema/chats";
import { writeRows } from "../../db/writeRows";
import { isJsonObject } from "../../model/json";
import { LIMITS } from "../../model/limits";

type Message = typeof messages.$inferSelect;
type StoredVersion = typeof messageEdits.$inferSelect;
type KeptVersion = Pick<Message, "id" | "content" | "editedAt" | "encrypted">;
type SentMessage = Pick<Message, "serverTs" | "clientTs">;

export interface MessageVersion {
  content: Message["content"];
  at: number;
  /** False for the message as first sent. */
  edited: boolean;
  current: boolean;
}

/** Call it before the message takes on its new content. */
export function keepVersion(db: AppDatabase, message: KeptVersion) {
  keepVersions(db, [message]);
}

export function keepVersions(db: AppDatabase, list: KeptVersion[]) {
  const rows = list.map(({ id: messageId, content, editedAt, encrypted }) => {
    return { messageId, content, editedAt, encrypted };
  });
  writeRows(db, messageEdits, rows);
}

/** Oldest first. */
export function listEdits(db: AppDatabase, messageId: string): StoredVersion[] {
  return db
    .select()
    .from(messageEdits)
    .where(eq(messageEdits.messageId, messageId))
    .orderBy(messageEdits.id)
    .all();
}

export function editableUntil(message: SentMessage): number {
  return sentAt(message) + LIMITS.EDIT_WINDOW_MS;
}

export function canStillEdit(message: SentMessage, now = Date.now()): boolean {
  return now < editableUntil(message);
}

/** The order of members says nothing, that of elements does. */
export function sameContent(a: unknown, b: unknown): boolean {
  return JSON.stringify(a, sortMembers) === JSON.stringify(b, sortMembers);
}

/** Newest first. Not complete: the message had been edited before it came to this phone. */
export function messageVersions(
  message: SentMessage & Pick<Message, "content" | "editedAt">,
  stored: Pick<StoredVersion, "content" | "editedAt">[],
): { versions: MessageVersion[]; complete: boolean } {
  const all = [...stored, message];
  const versions = all.map((version) => ({
    content: version.content,
    at: version.editedAt ?? sentAt(message),
    edited: version.editedAt !== null,
    current: version === message,
  }));
  return { versions: versions.reverse(), complete: all[0]!.editedAt === null };
}

function sentAt({ serverTs, clientTs }: SentMessage): number {
  return serverTs ?? clientTs;
}

function sortMembers(_: string, value: unknown): unknown {
  if (!isJsonObject(value)) return value;
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)));
}
