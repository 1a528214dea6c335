import { useEffect, useState } from "react";
import { createStore, useStore } from "zustand";
import { db } from "../../db/connection";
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
  return { heldSend, confirmSend };
}
