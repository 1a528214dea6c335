import { useMemo } from "react";
import { acceptChange, verifiedChangesIn } from "../../crypto/identity";
import { db } from "../../db/connection";
import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import { type ChatControls, useChatControls } from "../chatControls";

/**
 * Nothing goes to a verified contact whose security code has changed before the person has seen it. The chat keeps
 * the question in `heldSend`.
 */
export interface SendGuard {
  /** Sends at once when there is nothing to ask, else after the person's yes. */
  run(send: () => void): void;
  /** The same for a send that waits itself; into this chat unless another is named. */
  confirm(conversationId?: string): Promise<boolean>;
}

/** The members of a chat about whom a send would ask, live. */
export function useVerifiedChange(conversationId: string, meId: string): string[] {
  return useDbQuery(
    (db) => verifiedChangesIn(db, conversationId, meId),
    [conversationId, meId],
    ["identity_keys", "kv", "conversation_members"],
  );
}

export function useSendGuard(): SendGuard {
  const controls = useChatControls();
  return useMemo(() => createSendGuard(db, controls), [controls]);
}

export function createSendGuard(
  db: AppDatabase,
  { id, meId, panels }: Pick<ChatControls, "id" | "meId" | "panels">,
): SendGuard {
  /** False when there is nobody to ask about. */
  const hold = (done: (goesAhead: boolean) => void, conversationId = id) => {
    const userIds = verifiedChangesIn(db, conversationId, meId);
    if (userIds.length === 0) return false;
    // There is one sheet: a send that comes later takes the place of the one before.
    panels.getState().heldSend?.answer(false);
    const answer = (goesAhead: boolean) => {
      panels.setState({ heldSend: null });
      if (goesAhead) for (const userId of userIds) acceptChange(db, userId);
      done(goesAhead);
    };
    panels.setState({ heldSend: { userIds, answer } });
    return true;
  };
  return {
    run(send) {
      if (!hold((goesAhead) => goesAhead && send())) send();
    },
    confirm: (conversationId) =>
      new Promise((resolve) => {
        if (!hold(resolve, conversationId)) resolve(true);
      }),
  };
}
