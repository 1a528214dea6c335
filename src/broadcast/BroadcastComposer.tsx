/*
 * Shows the field and the button for writing to a broadcast list. The text lives in the draft
 * store under the list's id, with a local copy for what the store does not keep. Enter and the
 * button both lead to the same `send`, which empties the field only if the message went out and
 * nothing else was written meanwhile.
 */
import { type ComponentRef, useRef, useState } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { errorMessage } from "../foundation/errorMessage";
import { excessOf } from "../foundation/excess";
import { t } from "../foundation/i18n";
import { WritingField } from "../platform/WritingField";
import { useDraftStore } from "../sync/drafts";
import { Excess } from "../ui/Excess";
import { IconButton } from "../ui/IconButton";
import { Glass, useBottomSpace } from "../ui/layout";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import type { BroadcastList } from "./broadcastStore";
import { broadcastText } from "./sendToList";

export function BroadcastComposer({ list }: { list: BroadcastList }) {
  const theme = useTheme();
  const bottomSpace = useBottomSpace(Spacing.two);
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  const [text, setText] = useListDraft(list.id);
  const { running, attempt } = useAttempt<"send">();
  const words = text.trim();
  const excess = excessOf(text);

  const send = () =>
    attempt("send", async () => {
      // Enter gets here without passing the button's `disabled`, so the conditions are checked
      // again.
      if (!words || excess > 0) return;
      try {
        // `text` is the one of the render that sent. If "Hi" goes out and the field says "Hi
        // again" by the time this returns, the two differ and the new text stays.
        const isSent = await broadcastText(list, words, meId);
        // What was written meanwhile is the next message.
        if (isSent && draftOf(list.id) === text) setText("");
      } catch (error) {
        // The draft is left alone, so the same text can be sent again.
        toast(errorMessage(error), "error");
      }
    });
  return (
    <Glass style={[styles.panel, { borderTopColor: theme.border, paddingBottom: bottomSpace }]}>
      <View style={[styles.frame, { backgroundColor: theme.surface, borderColor: theme.border }]}>
        <WritingField
          ref={field}
          accessibilityLabel={t("Message to the list")}
          placeholder={t("Message to the list")}
          placeholderTextColor={theme.textTertiary}
          value={text}
          onChangeText={setText}
          onKey={(key) => {
            // Answers true for Enter even when there is nothing to send, and false for other keys.
            if (key === "Enter") void send();
            return key === "Enter";
          }}
          style={[styles.input, { color: theme.text }]}
        />
      </View>
      <View>
        <Excess count={excess} />
        <IconButton
          icon="send"
          variant="accent"
          accessibilityLabel={t("Send to the list")}
          disabled={!words || excess > 0 || running !== null}
          onPress={() => void send()}
        />
      </View>
    </Glass>
  );
}

/** Kept like a chat's draft. Blank ones are not, but stand in the field all the same. */
function useListDraft(listId: string) {
  // The selector gives a plain string, so a change to another chat's draft does not render this
  // again.
  const kept = useDraftStore(() => draftOf(listId));
  const [typed, setTyped] = useState(kept);
  const write = (text: string) => {
    // Blank text shows up through this copy alone, as the store does not keep it.
    setTyped(text);
    useDraftStore.getState().set(listId, { text, replyToId: null });
  };
  // The kept draft wins. With none kept, typed spaces are shown as they are, but a typed "Hi"
  // gives an empty field: its draft has been cleared in the store, and the local copy must not
  // bring it back.
  return [kept || (typed.trim() ? "" : typed), write] as const;
}

/**
 * Reads the store at the moment of the call, not as of the last render. `send` relies on this
 * after its wait. A list without a draft gives an empty text.
 */
function draftOf(listId: string): string {
  return useDraftStore.getState().byConversation[listId]?.text ?? "";
}

const styles = StyleSheet.create({
  panel: {
    alignItems: "flex-end",
    borderTopWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.two,
    padding: Spacing.two,
  },
  frame: { borderRadius: 22, borderWidth: StyleSheet.hairlineWidth, flex: 1, minHeight: 44, minWidth: 0 },
  input: {
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 22,
    maxHeight: 140,
    minHeight: 40,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
});
