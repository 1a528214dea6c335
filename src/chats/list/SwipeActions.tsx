/*
 * Lays out the colored buttons that a swiped row uncovers. The row's shared `offset` drives how
 * they fade and grow, on the UI thread and without a new drawing, and a press hands the action's
 * name back to the caller.
 */
import { Pressable, StyleSheet, Text, View } from "react-native";
import Animated, { type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import { Icon } from "../../ui/Icon";
import { Fonts } from "../../ui/theme";
import type { RowAction } from "./rowActions";

/**
 * Each button has this fixed width, so `PANEL_WIDTH` is both the room two of them take and the
 * measure for their growth.
 */
const ACTION_WIDTH = 76;
/** Two actions on each side. */
export const PANEL_WIDTH = 2 * ACTION_WIDTH;

interface SwipeActionsProps {
  /**
   * Order matters: the automatic left margin on "more" pushes it and whatever follows to the right
   * edge, while those before it stay at the left.
   */
  actions: RowAction[];
  /** How far the row has moved aside. */
  offset: SharedValue<number>;
  onPress: (action: RowAction["name"]) => void;
}

/** Behind a row, at both edges. */
export function SwipeActions({ actions, offset, onPress }: SwipeActionsProps) {
  const growing = useAnimatedStyle(() => {
    // The absolute value serves both directions. At an offset of -38 the progress is 38 / 152 =
    // 0.25, which gives opacity 0.25 and scale 0.775; from 152 on it stays at 1.
    const progress = Math.min(1, Math.abs(offset.value) / PANEL_WIDTH);
    return { opacity: progress, transform: [{ scale: 0.7 + 0.3 * progress }] };
  });
  return (
    <View style={styles.actions}>
      {actions.map(({ name, label, icon, color }) => (
        <Pressable
          key={name}
          accessibilityRole="button"
          accessibilityLabel={label}
          onPress={() => onPress(name)}
          style={[styles.button, { backgroundColor: color }, name === "more" && styles.atRight]}
        >
          <Animated.View style={[styles.content, growing]}>
            <Icon name={icon} size={22} color="#FFFFFF" />
            <Text numberOfLines={1} style={styles.label}>
              {label}
            </Text>
          </Animated.View>
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  actions: { ...StyleSheet.absoluteFill, flexDirection: "row" },
  atRight: { marginLeft: "auto" },
  button: { alignItems: "center", justifyContent: "center", width: ACTION_WIDTH },
  content: { alignItems: "center", gap: 4 },
  label: { color: "#FFFFFF", fontFamily: Fonts.semibold, fontSize: 12 },
});
