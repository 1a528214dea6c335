/*
 * Shows a button over the list while leftNewestAt holds a message id, with a badge for the
 * messages that came after that one. ChatMessages sets and clears the mark as the reader scrolls;
 * here it is only read. Pressing calls showNewest and leaves the mark alone.
 */
import { StyleSheet, View } from "react-native";
import Animated, { FadeInUp, FadeOutDown, ZoomIn } from "react-native-reanimated";
import { useDbQuery } from "../../db/liveQuery";
import { messagePosition } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { IconButton } from "../../ui/IconButton";
import { ThemedText } from "../../ui/Text";
import { Fonts, Spacing, useTheme } from "../../ui/theme";
import { useChatControls, usePanel } from "../chatControls";

/** The way back to the newest message, with the number of those that came since the reader left it. */
export function JumpToNewest() {
  const theme = useTheme();
  const { id, showNewest } = useChatControls();
  const leftAt = usePanel((panels) => panels.leftNewestAt);
  // Positions count from the newest message, which is 1, so a mark now at 4 has 3 newer ones. A
  // message without a position counts as 1 and gives 0. With no mark there is nothing to count,
  // and no table is watched.
  const newCount = useDbQuery(
    (db) => (leftAt ? (messagePosition(db, id, leftAt) ?? 1) - 1 : 0),
    [id, leftAt],
    leftAt ? ["messages"] : [],
  );
  if (leftAt === null) return null;
  return (
    <Animated.View
      entering={FadeInUp.springify().damping(16)}
      exiting={FadeOutDown.duration(160)}
      style={styles.place}
    >
      <IconButton
        icon="chevron-down"
        iconSize={22}
        variant="glass"
        accessibilityLabel={t("Jump to latest messages")}
        onPress={showNewest}
        style={{ borderColor: theme.border }}
      />
      {newCount > 0 && <Count key={newCount} count={newCount} />}
    </Animated.View>
  );
}

/**
 * The caller uses the count as key, so each new number mounts a fresh badge that zooms in again.
 * 99 is written out, 100 becomes "99+".
 */
function Count({ count }: { count: number }) {
  const theme = useTheme();
  return (
    <View style={styles.corner}>
      <Animated.View
        entering={ZoomIn.springify().damping(12)}
        style={[styles.count, { backgroundColor: theme.accent }]}
      >
        <ThemedText type="caption" style={[styles.number, { color: theme.onAccent }]}>
          {count > 99 ? "99+" : count}
        </ThemedText>
      </Animated.View>
    </View>
  );
}

/**
 * The corner lets presses through to the button beneath it. A least width equal to the height
 * makes one digit a circle, and longer numbers stretch it to a pill.
 */
const styles = StyleSheet.create({
  place: { bottom: Spacing.three, position: "absolute", right: Spacing.three },
  corner: { pointerEvents: "none", position: "absolute", right: -6, top: -6 },
  count: { borderRadius: 10, height: 20, justifyContent: "center", minWidth: 20, paddingHorizontal: 5 },
  number: { fontFamily: Fonts.semibold, fontSize: 11, letterSpacing: 0, textAlign: "center" },
});
