/*
 * Works out how loud a chat is at a given moment from its stored mute and level. The level counts
 * just while the mute runs, so both exported readers of the database go through `isMuted`.
 */
import { eq } from "drizzle-orm";
import type { NotifyLevel } from "../model/enumerations";
import { changesAt } from "./changeTimes";
import type { AppDatabase } from "./handle";
import { given, prepared } from "./prepared";
import { conversations } from "./schema/chats";

/** Every level but "all" is a mute with an end. */
export function chatNotifications(
  db: AppDatabase,
  conversationId: string,
  now = Date.now(),
): { level: NotifyLevel; until: number | null } {
  const chat = storedMute(db).get({ conversationId });
  if (!chat || !isMuted(chat, now)) return { level: "all", until: null };
  // Registers the end of the mute, when the answer turns to "all" without any write to the
  // database.
  changesAt(chat.mutedUntil);
  return { level: notifyLevelNow(chat, chat.notifyLevel, now), until: chat.mutedUntil };
}

export function notifyLevelNow(
  conversation: { mutedUntil: number | null },
  storedLevel: NotifyLevel | null,
  now = Date.now(),
): NotifyLevel {
  if (!isMuted(conversation, now)) return "all";
  // Within a mute, a stored null or "all" also comes out as "mentions".
  return storedLevel === "none" ? "none" : "mentions";
}

/** Whether a call rings. `forced` is the person's wish to hear calls in muted chats too. */
export function ringsIn(db: AppDatabase, conversationId: string, forced: boolean, now = Date.now()): boolean {
  if (forced) return true;
  const chat = storedMute(db).get({ conversationId });
  // A chat that isn't stored rings.
  return !chat || !isMuted(chat, now);
}

function isMuted({ mutedUntil }: { mutedUntil: number | null }, now: number) {
  // The end itself is no longer muted: with `mutedUntil` 100, a chat is muted at 99 but not at
  // 100.
  return mutedUntil !== null && mutedUntil > now;
}

const storedMute = prepared((db) => {
  const { id, mutedUntil, notifyLevel } = conversations;
  return db
    .select({ mutedUntil, notifyLevel })
    .from(conversations)
    .where(eq(id, given("conversationId")))
    .prepare();
});
