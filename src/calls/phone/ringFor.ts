/*
 * Turns a call's state into what a phone shows when it rings, with the names read from the local
 * database. Whatever `ringFor` builds goes through `discreet`, so a locked chat gives away neither
 * caller nor group.
 */
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { getUser } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { loadPrefs } from "../../foundation/prefs";
import type { CallState } from "../../model/callState";
import { myRing } from "../callStore";
import type { IncomingRing } from "./IncomingRing";

/** How a call rings this person, and since when. */
export function ringFor(
  db: AppDatabase,
  call: CallState,
  meId: string,
): { ring: IncomingRing; rungAt: string } {
  // `rungAt` is keyed by person; without an entry for `meId`, the ring counts from `startedAt`.
  const { callId, conversationId, kind, startedBy, startedAt, rungAt } = call;
  const chat = getConversation(db, conversationId);
  return {
    ring: discreet(db, {
      ...{ callId, ringId: myRing(call, meId), conversationId, kind },
      callerName: getUser(db, startedBy)?.displayName ?? t("Someone"),
      conversationName: chat?.kind === "group" ? (chat.name ?? t("Group")) : null,
    }),
    rungAt: rungAt?.[meId] ?? startedAt,
  };
}

/** A locked phone doesn't say who calls from a locked chat. */
export function discreet<Ring extends IncomingRing>(db: AppDatabase, ring: Ring): Ring {
  // Further fields of the ring are kept, and the passed object itself is not changed.
  const isLocked = loadPrefs(db).lockedChats.includes(ring.conversationId);
  return isLocked ? { ...ring, callerName: t("Someone"), conversationName: null } : ring;
}
