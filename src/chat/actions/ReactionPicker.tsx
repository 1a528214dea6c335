/*
 * Serves two purposes with one emoji sheet: reacting to a message, or replacing a quick reaction.
 * The `emojiPicker` panel state tells them apart by its `mode`, and null hides the sheet. A pick
 * clears that state, then goes to the engine or into the stored preferences.
 */
import type { MessageRow } from "../../bubbles/messageRow";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { groupReactions, withQuickReaction } from "../../foundation/rules/reactionRules";
import { getEngine } from "../../sync/engineInUse";
import { EmojiPickerSheet } from "../../ui/emoji/EmojiPickerSheet";
import { toast } from "../../ui/toast";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, usePanel } from "../chatControls";

/** Every emoji there is, for a reaction or for one of the quick ones. */
export function ReactionPicker() {
  const { panels, meId } = useChatControls();
  const emojiPicker = usePanel((state) => state.emojiPicker);
  const quickReactions = usePrefsStore((prefs) => prefs.quickReactions);
  // Title and selection read this rather than `emojiPicker`, which is already null while the sheet
  // is on its way out.
  const shown = useLastGiven(emojiPicker);
  const close = () => panels.setState({ emojiPicker: null });

  const pick = (emoji: string) => {
    // Closing first loses nothing: `emojiPicker` is the value captured by this render, so its row
    // or index can still be read below.
    close();
    if (emojiPicker?.mode === "react") getEngine().toggleReaction(emojiPicker.row.message.id, emoji);
    if (emojiPicker?.mode !== "quick") return;
    const { set } = usePrefsStore.getState();
    set({ quickReactions: withQuickReaction(quickReactions, emojiPicker.index, emoji) });
    toast(t("{emoji} is now a quick reaction", { emoji }), "success");
  };
  const chosen =
    shown?.mode === "quick" ? [quickReactions[shown.index]] : shown && ownReactions(shown.row, meId);
  return (
    <EmojiPickerSheet
      visible={emojiPicker !== null}
      title={shown?.mode === "quick" ? t("Choose a quick reaction") : t("React with")}
      selected={chosen ?? undefined}
      onPick={pick}
      onClose={close}
    />
  );
}

export function ownReactions({ reactions }: MessageRow, meId: string): string[] {
  return groupReactions(reactions, meId)
    .filter(({ mine }) => mine)
    .map(({ emoji }) => emoji);
}
