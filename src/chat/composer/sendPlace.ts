import { t } from "../../foundation/i18n";
import { location } from "../../platform/location";
import { tell } from "../../ui/ask";
import { askIfNeeded } from "../../ui/prompts";
import { toast } from "../../ui/toast";
import type { ChatControls } from "../chatControls";

/** Chats that get one as soon as the device knows it. */
const underWay = new Set<string>();

/** Where this device is now, once. It may take a while to find out. */
export async function sendPlace(controls: ChatControls) {
  const { id, replyToId, send } = controls;
  const answeredId = replyToId();
  const { granted } = await askIfNeeded(location.access, location.askAccess);
  if (!granted) {
    await tell(t("Location needed"), t("Allow location access to share where you are."));
    return;
  }
  toast(t("Sending…"));
  if (underWay.has(id)) return;
  underWay.add(id);
  try {
    const { lat, lng } = await location.current();
    send({ kind: "location", content: { type: "location", lat, lng } }, answeredId);
  } finally {
    underWay.delete(id);
  }
}
