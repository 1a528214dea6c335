import { useRef } from "react";
import { useSendQuestion } from "../chat/security/useSendQuestion";
import { t } from "../foundation/i18n";
import { whenSheetsSettled } from "../ui/sheets";
import { toast } from "../ui/toast";

/** Posts a text into the chat once, unless the person decides otherwise about changed security codes. */
export function useSharing(id: string, meId: string, onShared: () => void) {
  const { heldSend, sendAsked } = useSendQuestion(meId);
  // Set at once: a second tap can come before the page is gone.
  const isSharing = useRef(false);

  const share = async (text: string) => {
    if (isSharing.current) return;
    isSharing.current = true;
    const content = { type: "text", text };
    isSharing.current = (await sendAsked({ conversationId: id, kind: "text", content })) !== null;
    if (!isSharing.current) return;
    toast(t("Shared in the chat"), "success");
    await whenSheetsSettled();
    onShared();
  };
  return { share, heldSend };
}
