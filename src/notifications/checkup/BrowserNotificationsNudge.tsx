/*
 * Draws a card that asks for the page's notification permission, for as long as the question is
 * open and the card is not put off. Permission, waiting state and the request itself come from one
 * hook.
 */
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { useTheme } from "../../ui/theme";
import { Nudge, useIsSnoozed } from "./Nudge";
import { usePagePermission } from "./usePagePermission";

/** Above the chats in a browser that was never asked whether it shows notifications. */
export function BrowserNotificationsNudge() {
  const theme = useTheme();
  const { permission, isAsking, turnOn } = usePagePermission();
  const isSnoozed = useIsSnoozed();
  // The hooks stand above this return, since React needs the same ones in each render. Once
  // granted or denied, the permission is no longer "default".
  if (permission !== "default" || isSnoozed) return null;
  return (
    <Nudge
      icon="notifications-outline"
      tint={theme.accent}
      title={t("Get notified on this computer")}
      text={t(
        "Turn on notifications to hear about messages and calls while you are in another window or tab.",
      )}
    >
      <Button title={t("Turn on")} loading={isAsking} onPress={() => void turnOn()} />
    </Nudge>
  );
}
