/*
 * Draws one pressable row with an icon, a title and a line of text, and optionally a control at
 * its right edge. That control lies beside the pressable area in the tree and over it on the
 * screen, so pressing it does not press the row.
 */
import type { ReactNode } from "react";
import { Pressable, type PressableProps, StyleSheet, View } from "react-native";
import { Icon, type IconName } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";

interface LinkRowProps
  extends Pick<PressableProps, "onPress" | "onLongPress" | "accessibilityActions" | "onAccessibilityAction"> {
  icon: IconName;
  title: string;
  text: string;
  /** Beside what is pressed. */
  trailing?: ReactNode;
}

/**
 * The remaining props go straight to the pressable. Its own style comes after them, and there the
 * pressed colour wins over the hovered one.
 */
export function LinkRow({ icon, title, text, trailing, ...pressable }: LinkRowProps) {
  const theme = useTheme();
  return (
    <View style={styles.row}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={`${title}. ${text}`}
        {...pressable}
        style={({ pressed, hovered }: { pressed: boolean; hovered?: boolean }) => [
          styles.link,
          trailing !== undefined && styles.withTrailing,
          hovered && { backgroundColor: theme.surface },
          pressed && { backgroundColor: theme.surfaceRaised },
        ]}
      >
        <View style={[styles.disc, { backgroundColor: theme.accentSoft }]}>
          <Icon name={icon} size={20} color={theme.accent} />
        </View>
        <View style={styles.words}>
          <ThemedText type="bodyStrong" numberOfLines={2}>
            {title}
          </ThemedText>
          <ThemedText type="caption" secondary>
            {text}
          </ThemedText>
        </View>
      </Pressable>
      {trailing && <View style={styles.trailing}>{trailing}</View>}
    </View>
  );
}

/**
 * `trailing` is placed absolutely and takes no space, so `withTrailing` keeps 64 free on the right
 * for it. A wider control needs a larger padding, or the text runs beneath it.
 */
const styles = StyleSheet.create({
  row: { justifyContent: "center" },
  link: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    outlineOffset: -2,
    paddingHorizontal: Spacing.four,
    paddingVertical: 10,
    userSelect: "none",
  },
  withTrailing: { paddingRight: 64 },
  disc: { alignItems: "center", borderRadius: 20, height: 40, justifyContent: "center", width: 40 },
  words: { flex: 1, gap: Spacing.half, minWidth: 0 },
  trailing: { position: "absolute", right: Spacing.three },
});
