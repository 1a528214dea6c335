import { StyleSheet, Text, View } from "react-native";
import { t } from "../foundation/i18n";
import type { Color } from "../ui/colors";
import { Icon } from "../ui/Icon";
import { Fonts } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { formatRemaining } from "./expiry";

interface ExpiryBadgeProps {
  expiresAt: number;
  sentAt: number;
  color: Color;
}

/** How long a disappearing message still has. */
export function ExpiryBadge({ expiresAt, sentAt, color }: ExpiryBadgeProps) {
  // The shared clock ticks rarely, and the service's may be ahead: a new message would have more time than it got.
  const left = formatRemaining(expiresAt, Math.max(useNow(), sentAt));
  return (
    <View accessible accessibilityLabel={t("Disappears in {left}", { left })} style={styles.badge}>
      <Icon name="timer-outline" size={11} color={color} />
      <Text style={[styles.left, { color }]}>{left}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  badge: { alignItems: "center", flexDirection: "row", gap: 2 },
  left: { fontFamily: Fonts.regular, fontSize: 11, fontVariant: ["tabular-nums"], lineHeight: 15 },
});
