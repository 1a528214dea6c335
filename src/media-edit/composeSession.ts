import { useIsFocused } from "expo-router/react-navigation";
import { useEffect, useEffectEvent } from "react";
import { create } from "zustand";
import { type AccountInUse, accountInUse } from "../foundation/accountInUse";
import { isChatInFront } from "../links/goToChat";
import { type Arrival, DraftEdits } from "./compose/DraftEdits";
import { editorSessions } from "./editorSessions";

/** Photos and videos on their way into a chat, while the person looks them over. */
export interface ComposeSession {
  id: string;
  conversationId: string;
  edits: DraftEdits;
  replyToId: string | null;
}

interface OpenSession {
  session: ComposeSession;
  hasSent: Promise<boolean>;
  account: AccountInUse;
  isShown: boolean;
}

const sessions = editorSessions<ComposeSession>("/media/compose");
const useOpenSessions = create<readonly OpenSession[]>(() => []);

interface Picked {
  count: number;
  arrive: Arrival;
}

/**
 * The composer opens at once, and what was picked arrives in it. But a picker may answer late: then it waits until the
 * person is back in the chat for which they picked. What is picked for it meanwhile joins the rest.
 */
export function openMediaComposer(
  conversationId: string,
  { count, arrive }: Picked,
  { replyToId = null }: { replyToId?: string | null } = {},
) {
  if (count === 0) return;
  // One that was shown lies below then, where nobody would see what is new.
  const isChatSeen = isChatInFront(conversationId);
  const joined = useOpenSessions
    .getState()
    .find(
      ({ session, account, isShown }) =>
        session.conversationId === conversationId &&
        account.isCurrent() &&
        !session.edits.isSending &&
        !(isShown && isChatSeen),
    );
  if (joined) return void joined.session.edits.take(count, arrive);
  const edits = new DraftEdits();
  void edits.take(count, arrive);
  const open = {
    ...sessions.add({ conversationId, edits, replyToId }),
    account: accountInUse(),
    isShown: false,
  };
  useOpenSessions.setState([...useOpenSessions.getState(), open], true);
}

/** For the page of a chat: opens what was picked for it as soon as it is in front. */
export function useMediaComposer(conversationId: string, onSent: (answeredId: string | null) => void) {
  const isInFront = useIsFocused();
  const waiting = useOpenSessions((open) =>
    open.find(({ session, isShown }) => session.conversationId === conversationId && !isShown),
  );
  const tellIfSent = useEffectEvent(({ replyToId }: ComposeSession, hasSent: boolean) => {
    if (hasSent) onSent(replyToId);
  });
  useEffect(() => {
    if (!isInFront || !waiting?.account.isCurrent()) return;
    const { session, hasSent } = waiting;
    useOpenSessions.setState(
      useOpenSessions.getState().map((open) => (open === waiting ? { ...open, isShown: true } : open)),
      true,
    );
    sessions.show(session);
    void hasSent.then((didSend) => tellIfSent(session, didSend));
  }, [isInFront, waiting]);
}

export const composeSession = sessions.find;

export function closeComposeSession(id: string, hasSent: boolean) {
  useOpenSessions.setState(
    useOpenSessions.getState().filter(({ session }) => session.id !== id),
    true,
  );
  sessions.close(id, hasSent);
}
