/*
 * Gives the cards over the map their common frame: a glass panel that springs up from below, and a
 * title row with a close button. The shell takes whatever content it is given and reports its
 * layout to its owner. The title row is a component of its own, so each card places it within its
 * content and fills in its own words.
 */
import type { ReactNode } from "react";
import { type LayoutChangeEvent, StyleSheet, View } from "react-native";
import Animated, { SlideInDown, SlideOutDown } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { IconButton } from "../../ui/IconButton";
import { Glass } from "../../ui/layout";
import { ThemedText } from "../../ui/Text";
import { Radius, Shadow, Spacing, useTheme } from "../../ui/theme";

interface CardShellProps {
  /** Between the foot of the screen and the card. */
  bottom: number;
  onLayout: (event: LayoutChangeEvent) => void;
  children: ReactNode;
}

/** On a wide window; phones are narrower. */
export const PANEL_WIDTH = 440;

const ENTER = SlideInDown.springify().damping(18).stiffness(180);

/** Lies over the map. Its owner gives it the key of its subject, so that another one slides in anew. */
export function CardShell({ bottom, onLayout, children }: CardShellProps) {
  const theme = useTheme();
  return (
    <Animated.View
      entering={ENTER}
      exiting={SlideOutDown.duration(180)}
      onLayout={onLayout}
      style={[styles.card, { bottom, ...Shadow.soft, shadowColor: theme.shadow }]}
    >
      <Glass style={[styles.glass, { borderColor: theme.border }]}>{children}</Glass>
    </Animated.View>
  );
}

interface CardTitleProps {
  title: string;
  /**
   * A null is left out. The text is also the key of its line, so no two may be equal.
   */
  lines: (string | null)[];
  /** Before the words. */
  picture?: ReactNode;
  onClose: () => void;
}

export function CardTitle({ title, lines, picture, onClose }: CardTitleProps) {
  return (
    <View style={styles.title}>
      {picture}
      <View style={styles.words}>
        <ThemedText type="subtitle" numberOfLines={1}>
          {title}
        </ThemedText>
        {lines.map(
          (line) =>
            line && (
              <ThemedText key={line} type="small" secondary numberOfLines={1}>
                {line}
              </ThemedText>
            ),
        )}
      </View>
      <CloseButton onPress={onClose} />
    </View>
  );
}

export function CloseButton({ onPress }: { onPress: () => void }) {
  const { textSecondary } = useTheme();
  return (
    <IconButton
      icon="close"
      size={36}
      variant="plain"
      color={textSecondary}
      haptic="selection"
      accessibilityLabel={t("Close")}
      onPress={onPress}
    />
  );
}

/**
 * Without minWidth 0, a long title could push the close button out of the row instead of being
 * cut.
 */
const styles = StyleSheet.create({
  card: { borderRadius: Radius.lg, left: 16, maxWidth: PANEL_WIDTH, position: "absolute", right: 16 },
  glass: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    gap: Spacing.three,
    padding: Spacing.three,
  },
  title: { alignItems: "center", flexDirection: "row", gap: 12 },
  words: { flex: 1, minWidth: 0 },
});
