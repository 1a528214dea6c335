import { StyleSheet, Text, View } from "react-native";
import { t } from "../foundation/i18n";
import type { Color } from "../ui/colors";
import { Icon } from "../ui/Icon";
import { Fonts } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { formatRemaining } from "./expiry";

/** How long a disappearing message still has. */
export function ExpiryBadge({ expiresAt, color }: { expiresAt: number; color: Color }) {
  const left = formatRemaining(expiresAt, useNow());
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
