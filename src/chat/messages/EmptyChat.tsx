/*
 * Fills the place of the list with a line of text: loading, an invitation to keep notes, or a
 * greeting. A chat known to be missing gets nothing, and the encryption note waits until loading
 * is over.
 */
import { StyleSheet, View } from "react-native";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { useChatControls, useChatFacts } from "../chatControls";
import { EncryptedNote } from "./EncryptedNote";

/** Stands where the first message will. */
export function EmptyChat({ isLoading }: { isLoading: boolean }) {
  const { id } = useChatControls();
  // The chat needs an entry in waiting, and an empty one. No entry gives undefined, which is not
  // 0, so the note makes no promise about a chat the store does not know.
  const isSealed = useE2eeStore(({ status, waiting }) => status === "ready" && waiting[id]?.length === 0);
  const { conversation, isMissing } = useChatFacts();
  if (isMissing) return null;
  return (
    <View style={styles.empty}>
      <ThemedText secondary style={styles.text}>
        {isLoading || !conversation
          ? t("Loading…")
          : conversation.noteToSelf
            ? t("Keep notes, links, photos and files here. Only you see them, on all your devices.")
            : t("Say hi 👋")}
      </ThemedText>
      {isSealed && !isLoading && <EncryptedNote />}
    </View>
  );
}

const styles = StyleSheet.create({
  empty: {
    alignItems: "center",
    flex: 1,
    gap: Spacing.three,
    justifyContent: "center",
    padding: Spacing.four,
  },
  text: { maxWidth: 320, textAlign: "center" },
});
