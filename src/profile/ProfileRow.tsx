import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import type { Color } from "../ui/colors";
import { Icon, type IconName } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";

interface ProfileRowProps {
  icon?: IconName;
  iconColor?: Color;
  /** In place of the icon, and as large as it. */
  picture?: ReactNode;
  title: string;
  detail?: string;
  /** It leads out of the app. */
  isLink?: boolean;
  onPress?: () => void;
}

export const ROW_PICTURE = 36;

export function ProfileRow({
  icon,
  iconColor,
  picture,
  title,
  detail,
  isLink = false,
  onPress,
}: ProfileRowProps) {
  const theme = useTheme();
  const content = (
    <>
      {icon && (
        <View style={[styles.tile, { backgroundColor: theme.accentSoft }]}>
          <Icon name={icon} size={18} color={iconColor ?? theme.accent} />
        </View>
      )}
      {picture}
      <View style={styles.words}>
        <ThemedText numberOfLines={isLink ? 1 : undefined} style={isLink && { color: theme.accent }}>
          {title}
        </ThemedText>
        {detail && (
          <ThemedText type="small" secondary>
            {detail}
          </ThemedText>
        )}
      </View>
      {onPress && (
        <Icon name={isLink ? "open-outline" : "chevron-forward"} size={18} color={theme.textTertiary} />
      )}
    </>
  );
  if (!onPress) return <View style={styles.row}>{content}</View>;
  return (
    <PressableScale
      accessibilityRole={isLink ? "link" : "button"}
      accessibilityLabel={title}
      accessibilityHint={detail}
      dimTo={0.6}
      scaleTo={0.99}
      onPress={onPress}
      style={[styles.row, styles.pressable]}
    >
      {content}
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  // Its words begin where the dividers of a card do.
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    minHeight: 60,
    padding: 12,
    paddingLeft: Spacing.three,
  },
  pressable: { outlineOffset: -2 },
  tile: {
    alignItems: "center",
    borderRadius: ROW_PICTURE / 2,
    height: ROW_PICTURE,
    justifyContent: "center",
    width: ROW_PICTURE,
  },
  words: { flex: 1, minWidth: 0 },
});
