import { useEffect, useState } from "react";
import { createStore, useStore } from "zustand";
import { db } from "../../db/connection";
import { errorMessage } from "../../foundation/errorMessage";
import type { OutgoingMessage } from "../../sync/outgoing/sending";
import { send } from "../../sync/send";
import { toast } from "../../ui/toast";
import { type ChatPanels, NOTHING_OPEN } from "../chatControls";
import { createSendGuard } from "./sendGuard";

/** The send guard of a page that isn't the chat's own. The page shows a `SendGuardSheet` with `heldSend`. */
export function useSendQuestion(meId: string) {
  const [panels] = useState(() => createStore<ChatPanels>(() => NOTHING_OPEN));
  const heldSend = useStore(panels, (panels) => panels.heldSend);
  // Nothing goes out from a page that the person has left without an answer.
  useEffect(() => () => panels.getState().heldSend?.answer(false), [panels]);
  const confirmSend = (conversationId: string) =>
    createSendGuard(db, { id: conversationId, meId, panels }).confirm();

  /** Answers the message's id. Null when it stays here: the person wanted that, or was told why. */
  const sendAsked = async (message: OutgoingMessage): Promise<string | null> => {
    if (!(await confirmSend(message.conversationId))) return null;
    try {
      return send([message], meId)[0];
    } catch (error) {
      toast(errorMessage(error), "error");
      return null;
    }
  };
  return { heldSend, confirmSend, sendAsked };
}
