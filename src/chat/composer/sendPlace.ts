import { t } from "../../foundation/i18n";
import { location } from "../../platform/location";
import { tell } from "../../ui/ask";
import { askIfNeeded } from "../../ui/prompts";
import type { ChatControls } from "../chatControls";

/** Where this device is now, once. */
export async function sendPlace(controls: ChatControls) {
  const { granted } = await askIfNeeded(location.access, location.askAccess);
  if (!granted) {
    await tell(t("Location needed"), t("Allow location access to share where you are."));
    return;
  }
  const { lat, lng } = await location.current();
  controls.send({ kind: "location", content: { type: "location", lat, lng } });
}
