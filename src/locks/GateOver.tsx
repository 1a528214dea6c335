/*
 * Lays the chat gate over everything in its parent and puts a close button on top. The button
 * comes after the gate, so it is drawn above it, and its offset starts below the top inset to
 * clear the status bar.
 */
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../foundation/i18n";
import { IconButton } from "../ui/IconButton";
import { Spacing } from "../ui/theme";
import { ChatGate } from "./LockedGate";

/** Covers a page with something unfinished, while its chat is locked. */
export function GateOver({ onClose }: { onClose: () => void }) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={StyleSheet.absoluteFill}>
      <ChatGate />
      <IconButton
        icon="close"
        accessibilityLabel={t("Close")}
        onPress={onClose}
        style={[styles.close, { top: top + Spacing.two }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({ close: { left: Spacing.three, position: "absolute" } });
