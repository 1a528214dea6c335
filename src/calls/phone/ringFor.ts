import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { getUser } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { myRing } from "../callStore";
import type { IncomingRing } from "./IncomingRing";

/** How a call rings this person, and since when. */
export function ringFor(
  db: AppDatabase,
  call: CallState,
  meId: string,
): { ring: IncomingRing; rungAt: string } {
  const { callId, conversationId, kind, startedBy, startedAt, rungAt } = call;
  const chat = getConversation(db, conversationId);
  return {
    ring: {
      ...{ callId, ringId: myRing(call, meId), conversationId, kind },
      callerName: getUser(db, startedBy)?.displayName ?? t("Someone"),
      conversationName: chat?.kind === "group" ? (chat.name ?? t("Group")) : null,
    },
    rungAt: rungAt?.[meId] ?? startedAt,
  };
}
