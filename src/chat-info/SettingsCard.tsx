/*
 * Shows the settings of a chat that can be changed from its page: notifications, disappearing
 * messages and the lock. The first two rows only describe the present state and ask the page to
 * open a sheet for the change. The lock is different, as its toggle changes the setting right
 * here. Which rows appear depends on the chat and on whether the device offers a lock.
 */
import { StyleSheet, View } from "react-native";
import { formatExpiry } from "../bubbles/expiry";
import { LEVEL_ICONS } from "../chats/notificationLevels";
import { chatNotifications } from "../db/chatNotifications";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { setChatLocked, useChatLocked } from "../locks/chatLock";
import { deviceLock } from "../platform/deviceLock";
import { Row } from "../ui/controls/Row";
import { RowCard } from "../ui/controls/Section";
import { Toggle } from "../ui/controls/Toggle";
import { Icon } from "../ui/Icon";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { useInfoPage } from "./infoPage";
import { notificationSummary } from "./summaries";

export function SettingsCard() {
  const { chat } = useInfoPage();
  // A note to self has nobody else writing in it, so it gets no row for notifications. The lock
  // needs the device's own, hence no row where none is offered.
  return (
    <RowCard>
      {!chat.noteToSelf && <NotificationsRow />}
      <ExpiryRow />
      {deviceLock.isOffered && <LockRow />}
    </RowCard>
  );
}

function NotificationsRow() {
  const { chat, isBusy, show } = useInfoPage();
  // Read from the local database by chat id instead of from the page's chat; the last argument
  // names the table that the query depends on.
  const notifications = useDbQuery((db) => chatNotifications(db, chat.id), [chat.id], ["conversations"]);
  return (
    <Row
      icon={LEVEL_ICONS[notifications.level]}
      tint="#F0506E"
      label={t("Notifications")}
      description={notificationSummary(notifications)}
      disabled={isBusy}
      onPress={() => show({ name: "notifications" })}
    />
  );
}

function ExpiryRow() {
  const theme = useTheme();
  const { chat, canSetExpiry, isBusy, show } = useInfoPage();
  // Null and 0 both count as off, here and in the text below, so the value on the right and the
  // description cannot contradict each other.
  const expiryLabel = chat.expireSeconds ? formatExpiry(chat.expireSeconds) : t("Off");
  const effect = chat.expireSeconds
    ? t("New messages vanish {expiryLabel} after they are sent", { expiryLabel })
    : t("New messages stay until someone deletes them");
  // Without the right to set it, the row stays readable: the text adds that admins decide, and
  // both the chevron and the press handler are left out, so that nothing suggests a sheet will
  // open.
  return (
    <Row
      icon="timer-outline"
      tint="#4F8DFF"
      label={t("Disappearing messages")}
      description={canSetExpiry ? effect : effect + t(" · admins set this")}
      right={
        <View style={styles.value}>
          <ThemedText type="small" secondary>
            {expiryLabel}
          </ThemedText>
          {canSetExpiry && <Icon name="chevron-forward" size={18} color={theme.textTertiary} />}
        </View>
      }
      disabled={isBusy}
      onPress={canSetExpiry ? () => show({ name: "expiry" }) : undefined}
    />
  );
}

/**
 * Goes past the page's save and its busy state, so the toggle stays usable while another change is
 * running.
 */
function LockRow() {
  const { chat } = useInfoPage();
  // The toggle has no state of its own but shows what this hook reports. If setChatLocked does not
  // change the lock, the toggle therefore does not stay on the new position.
  const isLocked = useChatLocked(chat.id);
  return (
    <Row
      icon="lock-closed-outline"
      tint="#5B4BFF"
      label={t("Lock chat")}
      description={t(
        "Out of the chat list, and opened only with Face ID, a fingerprint or the passcode. Its notifications say only “New message”.",
      )}
      right={
        <Toggle
          accessibilityLabel={t("Lock chat")}
          value={isLocked}
          onValueChange={(on) => void setChatLocked(chat.id, on)}
        />
      }
    />
  );
}

const styles = StyleSheet.create({
  value: { alignItems: "center", flexDirection: "row", gap: Spacing.one },
});
