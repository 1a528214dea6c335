/*
 * Draws the strip above the field that names the message being edited or answered, with a button
 * to let go of it. It keeps no state: the owner passes the words and stops drawing it in answer to
 * `onClose`, and the exit animation plays then.
 */
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown, FadeOutUp } from "react-native-reanimated";
import { Icon, type IconName } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { ThemedText } from "../../ui/Text";
import { Fonts, Spacing, useTheme } from "../../ui/theme";

interface ComposerBannerProps {
  icon: IconName;
  title: string;
  text: string;
  /**
   * Read out by screen readers, as the button itself shows only a cross.
   */
  closeLabel: string;
  onClose: () => void;
}

/** What the text being written belongs to. */
export function ComposerBanner({ icon, title, text, closeLabel, onClose }: ComposerBannerProps) {
  const theme = useTheme();
  return (
    <Animated.View entering={FadeInDown.duration(180)} exiting={FadeOutUp.duration(140)} style={styles.row}>
      <Icon name={icon} size={20} color={theme.accent} style={styles.icon} />
      <View style={[styles.words, { borderLeftColor: theme.accent }]}>
        <ThemedText type="small" numberOfLines={1} style={[styles.title, { color: theme.accent }]}>
          {title}
        </ThemedText>
        <ThemedText type="small" secondary numberOfLines={1}>
          {text}
        </ThemedText>
      </View>
      <IconButton
        icon="close"
        variant="plain"
        size={36}
        iconSize={20}
        color={theme.textSecondary}
        accessibilityLabel={closeLabel}
        onPress={onClose}
      />
    </Animated.View>
  );
}

/**
 * `minWidth: 0` lets the words shrink below their natural width, so a long text is cut off on its
 * one line instead of pushing the close button out. The icon is 36 wide like that button, which
 * keeps the two ends even.
 */
const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.two, paddingBottom: Spacing.two },
  icon: { textAlign: "center", width: 36 },
  words: { borderLeftWidth: 2, flex: 1, minWidth: 0, paddingLeft: 10 },
  title: { fontFamily: Fonts.semibold },
});
