import { contactContent } from "../../bubbles/sharedContact";
import { useChatControls } from "../chatControls";
import { ContactPicker } from "./ContactPicker";

/** Sends somebody's contact into the chat. */
export function ContactSheet({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const { meId, send } = useChatControls();
  return (
    <ContactPicker
      visible={visible}
      meId={meId}
      onPick={(user) => {
        if (!visible) return; // a second tap while it closes
        onClose();
        send({ kind: "text", content: contactContent(user) });
      }}
      onClose={onClose}
    />
  );
}
