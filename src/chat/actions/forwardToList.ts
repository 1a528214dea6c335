import type { BroadcastList } from "../../broadcast/broadcastStore";
import { t } from "../../foundation/i18n";
import { triggerHaptic } from "../../ui/haptics";
import { toast } from "../../ui/toast";
import type { ChatControls } from "../chatControls";
import { copyToList } from "./copyToList";
import { takeForwarded, tellNotForwarded } from "./forwardTo";

/** Sends what was chosen for forwarding to everybody on a list. No chat opens. */
export async function forwardToList(
  list: BroadcastList,
  { meId, panels }: ChatControls,
  isInFront: () => boolean,
) {
  const messages = takeForwarded(panels);
  if (messages.length === 0) return;
  // Files are copied for each person. Without a word, one would forward them again.
  toast(t("Sending…"));
  try {
    if (await copyToList(messages, list, meId)) triggerHaptic("light");
  } catch (error) {
    await tellNotForwarded(error, messages, panels, isInFront);
  }
}
