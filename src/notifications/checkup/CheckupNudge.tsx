/*
 * Draws a warning card that leads to the checkup screen, once the check has found at least one
 * problem and the card is not put off.
 */
import { router } from "expo-router";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { useTheme } from "../../ui/theme";
import { problemsIn } from "./androidChecks";
import { Nudge, useIsSnoozed } from "./Nudge";
import { useCheckup } from "./useCheckup";

/** Above the chats, while something on the phone keeps messages or calls away. */
export function CheckupNudge() {
  const theme = useTheme();
  const { checks } = useCheckup();
  const isSnoozed = useIsSnoozed();
  // Without a result yet, nothing is shown. Failed advice doesn't count as a problem, so an
  // optimized battery alone brings up no card.
  if (!checks || problemsIn(checks) === 0 || isSnoozed) return null;
  return (
    <Nudge
      icon="notifications-off"
      tint={theme.danger}
      border={theme.danger}
      title={t("Messages and calls may not reach you")}
      text={t("Something on this phone keeps Tolvex’s notifications from showing while it is closed.")}
    >
      <Button title={t("Fix it")} onPress={() => router.navigate("/notification-checkup")} />
    </Nudge>
  );
}
