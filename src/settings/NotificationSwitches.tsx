/*
 * Builds the notification part of settings. Where the platform can read its notification settings,
 * the first row sums up a check-up and leads to its page; elsewhere a row shows the browser's
 * permission and may offer to ask for it. Two account switches follow on both kinds of platform.
 */
import { router } from "expo-router";
import { t, tn } from "../foundation/i18n";
import { isWholeCheckup, problemsIn } from "../notifications/checkup/androidChecks";
import { useCheckup } from "../notifications/checkup/useCheckup";
import { usePagePermission } from "../notifications/checkup/usePagePermission";
import { notificationSettings } from "../platform/notificationSettings";
import { Button } from "../ui/Button";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { useTheme } from "../ui/theme";
import { AccountSwitch } from "./AccountSwitch";

export function NotificationSwitches() {
  return (
    <Section label={t("NOTIFICATIONS")}>
      {notificationSettings.read ? <CheckupRow /> : <BrowserNotificationsRow />}
      <AccountSwitch
        field="reactionPushes"
        otherwise={true}
        icon="heart"
        tint="#F0506E"
        label={t("Reaction notifications")}
        description={t("When someone reacts to one of your messages.")}
      />
      <AccountSwitch
        field="ringInMutedChats"
        otherwise={false}
        icon="call"
        tint="#1FA971"
        label={t("Calls ring in muted chats")}
        description={t("Off: a call in a chat you muted stays silent; you can still join from the chat.")}
      />
    </Section>
  );
}

/**
 * Problems outrank the other texts: with 2 of them the row turns to the danger colour and says "2
 * things to fix".
 */
function CheckupRow() {
  const theme = useTheme();
  const { checks } = useCheckup();
  // Until the checks arrive an empty list is counted, so the row can render at once.
  const problems = problemsIn(checks ?? []);
  const state = checks ? t("Messages and calls reach this phone. Send a test.") : t("Checking…");
  // Applies when no problem was found. No checks yet gives "Checking…", an incomplete check-up
  // just offers a test, and only a whole one claims that messages and calls arrive.
  const words = checks && !isWholeCheckup(checks) ? t("Send a test notification") : state;
  return (
    <Row
      icon={problems > 0 ? "alert" : "checkmark-done"}
      tint={problems > 0 ? theme.danger : theme.success}
      label={t("Notification check-up")}
      description={problems > 0 ? tn(problems, "1 thing to fix", "{count} things to fix") : words}
      descriptionColor={problems > 0 ? theme.danger : undefined}
      onPress={() => router.navigate("/notification-checkup")}
    />
  );
}

function BrowserNotificationsRow() {
  const theme = useTheme();
  const { permission, isAsking, turnOn } = usePagePermission();
  // Shows nothing until the permission is known. The return has to stay below the hooks, which
  // must run in the same order on each render.
  if (!permission) return null;
  const isOn = permission === "granted";
  // The permission picks one pair of label and description. The table needs an entry for each
  // possible value, since a missing one would make the destructuring throw.
  const [label, description] = {
    granted: [
      t("Notifications are on"),
      t("Messages and calls show while you are in another window or tab."),
    ],
    denied: [t("Notifications are blocked"), t("Allow them for this site in your browser’s settings.")],
    unsupported: [t("Notifications are off"), t("This browser does not show notifications.")],
    default: [
      t("Notifications are off"),
      t("Turn them on to hear about messages and calls in other windows and tabs."),
    ],
  }[permission];
  // The button appears for "default" alone: once a person has blocked a site, the browser does not
  // ask again, so that case gets directions instead.
  return (
    <Row
      icon={isOn ? "notifications" : "notifications-off"}
      tint={isOn ? theme.success : theme.danger}
      {...{ label, description }}
      right={
        permission === "default" && (
          <Button
            title={t("Turn on")}
            variant="secondary"
            loading={isAsking}
            onPress={() => void turnOn()}
            style={{ backgroundColor: theme.surfaceRaised }}
          />
        )
      }
    />
  );
}
