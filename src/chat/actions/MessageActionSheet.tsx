/*
 * Opens for the message row held in the panel state and offers quick reactions and a list of
 * actions for it. Which actions apply is decided by offeredActions and what they do by
 * runMessageAction; here they only get their looks and their order of closing and running.
 * Choosing something clears actionRow, which closes the sheet, and some choices open another panel
 * in the same step.
 */
import { ScrollView, StyleSheet, View } from "react-native";
import type { MessageRow } from "../../bubbles/messageRow";
import { isNoteMessage } from "../../bubbles/notices";
import type { ChatFacts } from "../../chats/chatFacts";
import { msg, t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import { getEngine } from "../../sync/engineInUse";
import { Icon, type IconName } from "../../ui/Icon";
import { BottomSheet, SheetRow, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, useChatFacts, usePanel } from "../chatControls";
import { type MessageAction, offeredActions } from "./offeredActions";
import { QuickReactions } from "./QuickReactions";
import { ownReactions } from "./ReactionPicker";
import { runMessageAction } from "./runMessageAction";

/** What can be done with a message that was held: reactions above, everything else below. */
export function MessageActionSheet() {
  const { panels } = useChatControls();
  // This value alone decides whether the sheet is visible; the row below only decides what is
  // drawn in it.
  const actionRow = usePanel((state) => state.actionRow);
  const row = useLastGiven(actionRow);
  const close = () => panels.setState({ actionRow: null });
  return (
    <BottomSheet ownScroll visible={actionRow !== null} onClose={close}>
      {row && <Actions row={row} onClose={close} />}
    </BottomSheet>
  );
}

/**
 * Keyed by the whole MessageAction type, so a new action without a label and an icon fails the
 * type check. The labels are only marked with msg here and translated with t when drawn, since
 * this table is built once, when the module loads.
 */
const LOOKS: Readonly<Record<MessageAction, { label: string; icon: IconName; isDestructive?: true }>> = {
  reply: { label: msg("Reply"), icon: "arrow-undo-outline" },
  copy: { label: msg("Copy"), icon: "copy-outline" },
  favoriteSticker: { label: msg("Add to favorite stickers"), icon: "heart-outline" },
  unfavoriteSticker: { label: msg("Remove from favorite stickers"), icon: "heart" },
  saveSticker: { label: msg("Save to my stickers"), icon: "heart-outline" },
  translate: { label: msg("Translate"), icon: "language-outline" },
  untranslate: { label: msg("Hide translation"), icon: "language" },
  copyTranscript: { label: msg("Copy text"), icon: "copy-outline" },
  transcribe: { label: msg("Turn into text"), icon: "text-outline" },
  select: { label: msg("Select"), icon: "checkmark-circle-outline" },
  edit: { label: msg("Edit"), icon: "pencil-outline" },
  editPoll: { label: msg("Edit question"), icon: "pencil-outline" },
  endPoll: { label: msg("End poll"), icon: "lock-closed-outline" },
  info: { label: msg("Info"), icon: "information-circle-outline" },
  pin: { label: msg("Pin for everyone"), icon: "pin-outline" },
  unpin: { label: msg("Unpin"), icon: "pin-outline" },
  star: { label: msg("Star"), icon: "star-outline" },
  unstar: { label: msg("Unstar"), icon: "star" },
  remind: { label: msg("Remind me"), icon: "alarm-outline" },
  forward: { label: msg("Forward"), icon: "arrow-redo-outline" },
  delete: { label: msg("Delete for everyone"), icon: "trash-outline", isDestructive: true },
  hide: { label: msg("Delete for me"), icon: "eye-off-outline" },
  report: { label: msg("Report"), icon: "flag-outline", isDestructive: true },
};

/**
 * The list of actions is worked out at each draw, with the engine's server time instead of the
 * phone's clock. An action that depends on time therefore comes or goes with the next draw, not at
 * the very moment.
 */
function Actions({ row, onClose }: { row: MessageRow; onClose: () => void }) {
  const controls = useChatControls();
  const facts = useChatFacts();
  const { panels, meId } = controls;
  // A deleted message shows no preview and no reactions, but its row still goes to offeredActions,
  // which may leave something to do with it.
  const { kind, content, deletedAt } = row.message;
  return (
    <>
      {deletedAt === null && (
        // The sheet may lie over the message that it is about.
        <ThemedText type="small" secondary numberOfLines={1} style={styles.message}>
          {previewText(kind, content, t)}
        </ThemedText>
      )}
      {takesReactions(row, facts) && (
        <QuickReactions
          reacted={ownReactions(row, meId)}
          onReact={(emoji) => {
            // Closes first, then reacts. The way to more reactions instead sets emojiPicker and
            // clears actionRow in one update, so there is no state between with both sheets open
            // or neither.
            onClose();
            getEngine().toggleReaction(row.message.id, emoji);
          }}
          onMoreReactions={() => panels.setState({ emojiPicker: { mode: "react", row }, actionRow: null })}
          onChangeQuick={(index) =>
            panels.setState({ emojiPicker: { mode: "quick", index }, actionRow: null })
          }
        />
      )}
      <SheetScroll>
        <ScrollView style={styles.actions}>
          {offeredActions(row, facts, meId, getEngine().serverNow()).map((action) => (
            <SheetRow
              key={action}
              icon={<Tile action={action} />}
              label={t(LOOKS[action].label)}
              destructive={LOOKS[action].isDestructive}
              onPress={() => {
                // Must come before the action: an action may set panel state of its own, and
                // closing afterwards would write over an actionRow set by it.
                onClose();
                runMessageAction(action, row, controls, facts.usersById);
              }}
            />
          ))}
        </ScrollView>
      </SheetScroll>
    </>
  );
}

/**
 * Shows the same danger mark as the row's label, from the same table, so that the two can't
 * disagree.
 */
function Tile({ action }: { action: MessageAction }) {
  const theme = useTheme();
  const { icon, isDestructive } = LOOKS[action];
  return (
    <View style={[styles.tile, { backgroundColor: isDestructive ? DANGER_SOFT : theme.accentSoft }]}>
      <Icon name={icon} size={19} color={isDestructive ? theme.danger : theme.accent} />
    </View>
  );
}

/**
 * The one color here that doesn't come from the theme, so it is the same in each of them. It is
 * mostly transparent, and the sheet's own color shows through.
 */
const DANGER_SOFT = "rgba(255,107,122,0.14)";

/**
 * All four must hold: the chat can be written to, and the message still stands, has the status
 * "sent" and isn't a note. One that is still on its way gets the actions below but no reactions.
 */
function takesReactions({ message }: MessageRow, { isReadOnly }: ChatFacts): boolean {
  return !isReadOnly && message.deletedAt === null && message.status === "sent" && !isNoteMessage(message);
}

const styles = StyleSheet.create({
  message: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
  actions: { flexShrink: 1 },
  tile: { alignItems: "center", borderRadius: Radius.sm, height: 34, justifyContent: "center", width: 34 },
});
