import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import type { Color, Theme } from "../../ui/colors";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import type { InviteStatus } from "./inviteStatus";

interface InviteRowProps {
  /** In the list: the rows come in one after the other. */
  index: number;
  note: string | null;
  status: InviteStatus;
  onRevoke: () => void;
}

export function InviteRow({ index, note, status, onRevoke }: InviteRowProps) {
  const theme = useTheme();
  const { icon, color } = lookOf(status, theme);
  return (
    <Animated.View entering={FadeInDown.delay(30 * index).duration(200)} style={styles.row}>
      <Icon name={icon} size={22} color={color} />
      <View style={styles.words}>
        <ThemedText numberOfLines={1}>{note || t("Invite")}</ThemedText>
        <ThemedText type="small" secondary>
          {status.text}
        </ThemedText>
      </View>
      {status.state === "open" && (
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("Revoke invite")}
          hitSlop={8}
          onPress={onRevoke}
        >
          <ThemedText type="bodyStrong" style={{ color: theme.danger }}>
            {t("Revoke")}
          </ThemedText>
        </PressableScale>
      )}
    </Animated.View>
  );
}

function lookOf({ state }: InviteStatus, theme: Theme): { icon: IconName; color: Color } {
  if (state === "used") return { icon: "checkmark-circle", color: theme.success };
  if (state === "open") return { icon: "mail-outline", color: theme.accent };
  return { icon: "close-circle-outline", color: theme.textTertiary };
}

const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.three, paddingVertical: 10 },
  words: { flex: 1, gap: Spacing.half },
});
