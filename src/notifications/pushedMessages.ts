import { openContent } from "../crypto/core";
import { isEnvelope } from "../crypto/senderKeys";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { getMessage } from "../db/messageQueries";
import { whyClosedIn } from "../db/whyClosed";
import { loadPrefs } from "../foundation/prefs";
import type { OpaqueContent } from "../model/content";
import { ownSignIn } from "./accounts";
import type { SealedPush } from "./pushData";
import { type RecentNames, recentNames } from "./recentNames";
import type { PushedMessages } from "./sealedNotifications";

const SETTLED = "notifications:settled";
const MAX_SETTLED = 200;

/** Works with the database and the secrets alone: at a start without a screen there is nothing else. */
export function pushedMessages(db: AppDatabase): PushedMessages {
  return {
    open: (push) => openSealed(db, push),
    async isDiscreet(conversationId) {
      // The service knows of both and should have sent no words. Its list of locked chats may have been lost.
      if (loadPrefs(db).lockedChats.includes(conversationId)) return true;
      const signIn = await ownSignIn();
      return signIn.state !== "present" || signIn.me.pushPreviews === false;
    },
    canAnswer: (conversationId, to) => to === null || !whyClosedIn(db, conversationId, to),
    readSeq: (conversationId) => getConversation(db, conversationId)?.myReadSeq ?? 0,
    settled: settledMessages(db),
  };
}

/** Those that had their notification or were taken back, and those that the app itself knows to be gone. */
export function settledMessages(db: AppDatabase): RecentNames {
  const recent = recentNames(db, SETTLED, MAX_SETTLED);
  const isGone = (messageId: string) => {
    const message = getMessage(db, messageId);
    return message !== undefined && (message.deletedAt !== null || message.hiddenLocally);
  };
  return { ...recent, has: (messageId) => recent.has(messageId) || isGone(messageId) };
}

export function openSealed(db: AppDatabase, push: SealedPush): OpaqueContent | null {
  const { messageId: id, conversationId, senderId, kind, envelope } = push;
  if (!isEnvelope(envelope)) return null;
  const { content, undecryptable } = openContent(db, {
    id,
    conversationId,
    senderId,
    kind,
    content: { ...envelope },
  });
  return undecryptable ? null : content;
}
