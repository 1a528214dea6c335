import { db } from "../../db/connection";
import { getMessage, type Message } from "../../db/messageQueries";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { goToChat } from "../../links/goToChat";
import { send } from "../../sync/send";
import { tell } from "../../ui/ask";
import { triggerHaptic } from "../../ui/haptics";
import { whenSheetsSettled } from "../../ui/sheets";
import { toast } from "../../ui/toast";
import type { ChatControls } from "../chatControls";
import type { SendGuard } from "../security/sendGuard";
import { canTakeFiles, copiesFor, isForwardable } from "./forwarding";

/** Sends what was chosen for forwarding into the picked chat, and goes there. */
export async function forwardTo(
  conversationId: string,
  { id, meId, panels }: ChatControls,
  guard: SendGuard,
  isInFront: () => boolean,
) {
  const messages = takeForwarded(panels);
  if (messages.length === 0) return;
  try {
    if (!(await canTakeFiles(conversationId, messages))) {
      void tell(
        t("Not encrypted there yet"),
        t("Encrypted photos and files can only go to chats where everyone has this version of Tolvex."),
      );
      return;
    }
    await whenSheetsSettled();
    if (!(await guard.confirm(conversationId))) return;
    const copies = await copiesFor(messages, conversationId);
    const { length: sent } = send(copies, meId);
    triggerHaptic("light");
    toast(sent === 1 ? t("Forwarded") : t("Forwarded {sent} messages", { sent }), "success");
    if (conversationId !== id && isInFront()) goToChat(conversationId);
  } catch (error) {
    await tellNotForwarded(error, messages, panels, isInFront);
  }
}

/** The picker comes back after that: without a connection for a moment, nobody wants to choose the messages anew. */
export async function tellNotForwarded(
  error: unknown,
  messages: readonly Message[],
  panels: ChatControls["panels"],
  isInFront: () => boolean,
) {
  await tell(t("Could not forward"), errorMessage(error));
  if (isInFront()) panels.setState({ forwardRows: messages.map((message) => ({ message })) });
}

/** What was chosen, and the picker closes. */
export function takeForwarded(panels: ChatControls["panels"]) {
  const rows = panels.getState().forwardRows ?? [];
  panels.setState({ forwardRows: null });
  return rows
    .map(({ message }) => message)
    .filter(isForwardable)
    .filter(({ id }) => getMessage(db, id)?.deletedAt === null); // its writer may have taken it back meanwhile
}
