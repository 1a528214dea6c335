/*
 * Draws a centred note with a lock that says the chat is encrypted and opens the encryption screen
 * when pressed. ChatRow puts it above the message from which the chat is sealed, and EmptyChat
 * below its text.
 */
import { router } from "expo-router";
import { StyleSheet } from "react-native";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { PressableScale, type PressableScaleProps } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";

/** Where a sealed chat begins. */
export function EncryptedNote(focus: Pick<PressableScaleProps, "tabIndex">) {
  // ChatRow hands in ROW_FOCUS for use among the list's rows, while EmptyChat passes nothing and
  // leaves tabIndex unset.
  const theme = useTheme();
  return (
    <PressableScale
      {...focus}
      accessibilityRole="button"
      onPress={() => router.navigate("/encryption")}
      style={[styles.note, { backgroundColor: theme.surface, borderColor: theme.border }]}
    >
      <ThemedText type="small" secondary style={styles.text}>
        <Icon name="lock-closed" size={12} color={theme.textSecondary} />
        {"  "}
        {t(
          "Messages here are end-to-end encrypted. No one outside this chat can read them, not even Tolvex.",
        )}
      </ThemedText>
    </PressableScale>
  );
}

/**
 * The least height of 44 keeps the note easy to hit even where its text takes a single line.
 */
const styles = StyleSheet.create({
  note: {
    alignSelf: "center",
    borderRadius: Radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    marginHorizontal: Spacing.three,
    marginVertical: Spacing.two,
    maxWidth: 340,
    minHeight: 44,
    paddingHorizontal: Spacing.three,
    paddingVertical: 10,
  },
  text: { textAlign: "center" },
});
