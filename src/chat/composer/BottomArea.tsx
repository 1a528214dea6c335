/*
 * Chooses what stands at the bottom of a chat: the composer together with the incoming files, or a
 * panel that says why writing is not possible. The choice follows from the chat's facts alone, so
 * it changes as soon as they do. In a blocked chat the panel can also hold a button to unblock the
 * person.
 */
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { whyClosed } from "../../db/whyClosed";
import { t } from "../../foundation/i18n";
import { unblock } from "../../people/blocking";
import { Button } from "../../ui/Button";
import { Glass, useBottomSpace } from "../../ui/layout";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { useChatFacts } from "../chatControls";
import { ChatComposer } from "./ChatComposer";
import { IncomingFiles } from "./IncomingFiles";

/** The composer, or why nothing can be written here. */
export function BottomArea() {
  const facts = useChatFacts();
  const { conversation, isMissing, otherUser } = facts;
  // Missing from the conversation goes first, and `whyClosed` isn't asked then. An empty reason
  // means the chat is open.
  const reason = isMissing ? t("You are no longer in this conversation.") : whyClosed(facts);
  if (reason) {
    const isBlocked = otherUser?.blocked && !otherUser.deleted && !conversation?.left;
    return (
      <Panel text={reason}>
        {isBlocked && (
          <Button title={t("Unblock")} variant="secondary" onPress={() => void unblock(otherUser)} />
        )}
      </Panel>
    );
  }
  return (
    <>
      <IncomingFiles />
      <ChatComposer />
    </>
  );
}

/**
 * `children` may be `false` when there is no button. That counts as none, and the text is centred.
 */
function Panel({ text, children }: { text: string; children?: ReactNode }) {
  const theme = useTheme();
  // Set after `styles.panel` in the style list, so it replaces the panel's padding at the bottom
  // edge.
  const paddingBottom = useBottomSpace();
  return (
    <Glass style={[styles.panel, { borderColor: theme.border, paddingBottom }]}>
      <View style={styles.row}>
        <ThemedText secondary style={[styles.text, !children && styles.centred]}>
          {text}
        </ThemedText>
        {children}
      </View>
    </Glass>
  );
}

const styles = StyleSheet.create({
  panel: { borderTopWidth: StyleSheet.hairlineWidth, padding: Spacing.three },
  row: { alignItems: "center", alignSelf: "center", flexDirection: "row", gap: Spacing.three, maxWidth: 640 },
  text: { flexShrink: 1 },
  centred: { textAlign: "center" },
});
