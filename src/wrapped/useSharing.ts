import { useRef, useState } from "react";
import { createStore, useStore } from "zustand";
import { type ChatPanels, NOTHING_OPEN } from "../chat/chatControls";
import { createSendGuard } from "../chat/security/sendGuard";
import { db } from "../db/connection";
import { t } from "../foundation/i18n";
import { getEngine } from "../sync/engineInUse";
import { whenSheetsSettled } from "../ui/sheets";
import { toast } from "../ui/toast";

/** Posts a text into the chat once, unless the person decides otherwise about changed security codes. */
export function useSharing(id: string, meId: string, onShared: () => void) {
  const [panels] = useState(() => createStore<ChatPanels>(() => NOTHING_OPEN));
  const heldSend = useStore(panels, (panels) => panels.heldSend);
  // Set at once: a second tap can come before the page is gone.
  const isSharing = useRef(false);

  const share = async (text: string) => {
    if (isSharing.current) return;
    isSharing.current = true;
    if (!(await createSendGuard(db, { id, meId, panels }).confirm())) {
      isSharing.current = false;
      return;
    }
    getEngine().sendMessage({ conversationId: id, kind: "text", content: { type: "text", text } });
    toast(t("Shared in the chat"), "success");
    await whenSheetsSettled();
    onShared();
  };
  return { share, heldSend };
}
