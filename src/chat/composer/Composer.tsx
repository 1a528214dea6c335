/*
 * Draws the panel where a chat message is written, edited or answered, and decides what its keys
 * do. The text and selection live in the `writing` store; the code here selects small derived
 * facts from it, such as blank or not, so that typing does not redraw the whole panel. `editing`
 * and `replyingTo` come in as props and end through their cancel callbacks, with an edit going
 * before a reply wherever both are set. A key press from the field goes to the mention search
 * first, and then to sending or cancelling.
 */
import { type ComponentRef, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { useStore } from "zustand";
import { excessOf } from "../../foundation/excess";
import { t } from "../../foundation/i18n";
import type { WritingKey } from "../../platform/contracts";
import { KeptFocus } from "../../platform/KeptFocus";
import { Excess } from "../../ui/Excess";
import { triggerHaptic } from "../../ui/haptics";
import { Glass, useBottomSpace } from "../../ui/layout";
import { whenSheetsSettled } from "../../ui/sheets";
import { Spacing, useTheme } from "../../ui/theme";
import { useDesktop } from "../../ui/useDesktop";
import { AttachButton } from "./AttachButton";
import { ComposerBanner } from "./ComposerBanner";
import { ENTRIES } from "./entries";
import { FormatBar } from "./FormatBar";
import { MentionPicker, type PersonToMention } from "./MentionPicker";
import { MessageField } from "./MessageField";
import type { PreviewMaker } from "./PreviewMaker";
import { SendButton } from "./SendButton";
import { type FormatStyle, formatsAround } from "./toggleFormat";
import { useMentionSearch } from "./useMentionSearch";
import type { Writing, WrittenText } from "./Writing";
import { WrittenLinkCard } from "./WrittenLinkCard";

interface ComposerProps {
  writing: Writing;
  previews: PreviewMaker;
  /** The message being edited. */
  editing: (WrittenText & { id: string }) | null;
  onCancelEdit: () => void;
  /** The message being answered, in a line. */
  replyingTo: { id: string; name: string; text: string } | null;
  onCancelReply: () => void;
  mentionCandidates: PersonToMention[];
  /**
   * An edit turns the link card off too, whatever this says.
   */
  linkPreviews: boolean;
  /** How long messages last in this chat. */
  expireSeconds: number | null;
  /** Nobody else is in the chat. */
  alone: boolean;
  /**
   * Called by the Enter key, when the text is not blank, and by the send button.
   */
  onSend: () => void;
  /**
   * Reached from the attach button and the send button. While editing, the first is not drawn and
   * the second gets no handler.
   */
  onSchedule: () => void;
}

type Field = ComponentRef<typeof TextInput>;

/**
 * Counted from the moment the sheets have settled, so that this focus comes after the one the
 * sheet hands back and is not undone by it.
 */
const FOCUS_DELAY_MS = 30;

/** The panel at the foot of a chat where messages are written. A key press draws only what it changes. */
export function Composer({
  writing,
  previews,
  editing,
  replyingTo,
  mentionCandidates,
  ...props
}: ComposerProps) {
  const theme = useTheme();
  const bottomSpace = useBottomSpace(Spacing.two);
  // Lets the panel focus the field itself: after a mention is picked, and when a new edit or reply
  // begins.
  const field = useRef<Field>(null);
  // The selector returns a boolean, which the store compares with the last one. Going from "" to
  // "h" flips it and redraws; going from "h" to "hi" leaves it false and does not. Spaces and line
  // breaks alone count as blank.
  const isBlank = useStore(writing.state, ({ text }) => text.trim() === "");
  const excess = useStore(writing.state, ({ text }) => excessOf(text));
  // Reported by the recorder through `onExpand`. It may stay true while the recorder is hidden, so
  // the layout reads `isRecorderExpanded` below instead.
  const [hasRecording, setHasRecording] = useState(false);
  const mentionSearch = useMentionSearch(writing, mentionCandidates);

  // A layout effect runs before the screen is painted, so the field does not show the former text
  // for a frame. It runs with null when an edit ends. It depends on the identity of `editing`: a
  // new object with the same id would call `edit` again, so the owner should keep the object while
  // the edit lasts. What `edit` returns serves as the cleanup.
  useLayoutEffect(() => writing.edit(editing), [writing, editing]);
  const workedOnId = editing?.id ?? replyingTo?.id;
  // A draft may have an answered message too: opening its chat brings up no keyboard.
  const knownId = useRef(workedOnId);
  // Brings up the keyboard for a newly chosen message only. A chat that opens with a reply to "a"
  // finds "a" already known and does nothing; answering "b" later differs from it and focuses the
  // field. The cleanup drops a focus still waiting when the id changes or the panel goes.
  useEffect(() => {
    const isNew = workedOnId !== knownId.current;
    // Noted even when the id is gone. Otherwise cancelling a reply and then answering the same
    // message again would not count as new.
    knownId.current = workedOnId;
    if (workedOnId && isNew) return focusAfterSheets(field);
  }, [workedOnId]);

  // Returns true when the key has been used up and false when the caller may go on with it. The
  // mention search must be asked first: with its list open, Enter takes the marked person and must
  // not send the message.
  const takeKey = (key: WritingKey) => {
    if (mentionSearch.takeKey(key)) return true;
    if (key === "Enter") {
      if (!isBlank) props.onSend();
      // Enter counts as handled on blank text too, though nothing is sent.
      return true;
    }
    // Escape with nothing to cancel is not taken.
    if (key !== "Escape" || !(editing || replyingTo)) return false;
    // One Escape ends one thing: with an edit and a reply both set, the reply is left for the next
    // press.
    if (editing) props.onCancelEdit();
    else props.onCancelReply();
    return true;
  };

  const { beforeField, insteadOfField: Recorder } = ENTRIES;
  // The recorder and the send button share one place. With a recorder, blank text and no edit, the
  // recorder shows; the first letter brings the send button. An edit keeps the button even when
  // its text has been emptied, but disabled. Where there is no recorder the button stays put.
  const hasSendButton = Recorder === null || !isBlank || editing !== null;
  // Hidden, it gives its place back: a recording that waits in it must not keep the field from an edit.
  const isRecorderExpanded = hasRecording && !hasSendButton;
  const isWide = useDesktop();
  return (
    <View>
      <KeptFocus style={[styles.floating, isWide && styles.wide]}>
        <MentionPicker
          candidates={mentionSearch.candidates}
          marked={mentionSearch.marked}
          onPick={(person) => {
            writing.pickMention(person);
            // Pressing a person may have moved the focus, so it goes back to the field and typing
            // can go on.
            field.current?.focus();
          }}
        />
        <FormatTools writing={writing} />
      </KeptFocus>
      <Glass
        style={[
          styles.panel,
          { borderTopColor: theme.border, paddingBottom: bottomSpace },
          isWide && styles.wide,
        ]}
      >
        <WrittenLinkCard writing={writing} previews={previews} isOn={props.linkPreviews && !editing} />
        {editing ? (
          <ComposerBanner
            key="edit"
            icon="pencil"
            title={t("Edit message")}
            text={editing.text}
            closeLabel={t("Cancel editing")}
            onClose={props.onCancelEdit}
          />
        ) : (
          replyingTo && (
            <ComposerBanner
              key="reply"
              icon="arrow-undo"
              title={t("Reply to {value}", { value: replyingTo.name })}
              text={replyingTo.text}
              closeLabel={t("Cancel reply")}
              onClose={props.onCancelReply}
            />
          )
        )}
        <View style={styles.row}>
          {!editing && !isRecorderExpanded && (
            <KeptFocus style={styles.beforeField}>
              <AttachButton alone={props.alone} onSchedule={props.onSchedule} />
              {Object.entries(beforeField).map(([key, Entry]) => (
                <Entry key={key} />
              ))}
            </KeptFocus>
          )}
          <MessageField
            ref={field}
            writing={writing}
            expireSeconds={props.expireSeconds}
            isAway={isRecorderExpanded}
            onKey={takeKey}
          />
          {Recorder && <Recorder hidden={hasSendButton} onExpand={setHasRecording} />}
          {hasSendButton && (
            <KeptFocus>
              <Excess count={excess} />
              <SendButton
                isEditing={editing !== null}
                disabled={isBlank || excess > 0}
                onSend={props.onSend}
                onSchedule={editing ? undefined : props.onSchedule}
              />
            </KeptFocus>
          )}
        </View>
      </Glass>
    </View>
  );
}

/** "Reply" and "Edit" stand in a sheet, which hands the focus back to where it was when it has gone. */
function focusAfterSheets(field: RefObject<Field | null>) {
  // Two guards are needed because the wait has two stages. A promise cannot be called off, so
  // `isOver` stops a timer from being started after the cleanup; `clearTimeout` stops one that is
  // already running, and does nothing while `timer` is undefined.
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  void whenSheetsSettled().then(() => {
    // The ref is read when the timer fires, not when it is set, so a field that has gone by then
    // is skipped.
    if (!isOver) timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
  });
  return () => {
    isOver = true;
    clearTimeout(timer);
  };
}

/**
 * A component of its own, so that a moving selection redraws the bar and not the whole composer.
 */
function FormatTools({ writing }: { writing: Writing }) {
  // The selection can lag behind the text. If ten characters shrink to four while 6 to 10 is still
  // selected, 10 is greater than 4 and the bar stays away until the two agree again.
  const hasSelection = useStore(
    writing.state,
    ({ text, selection }) => selection.start !== selection.end && selection.end <= text.length,
  );
  // Joined into a string such as "bold,italic" because strings compare by value, whereas a new
  // array would count as a change even with the same formats in it. It is split again below; with
  // no format that gives one empty entry, which matches no button.
  const active = useStore(writing.state, ({ text, selection }) => formatsAround(text, selection).join());
  // Must stay below both `useStore` calls, since hooks have to run in the same order on each draw.
  if (!hasSelection) return null;
  return (
    <FormatBar
      active={active.split(",") as FormatStyle[]}
      onFormat={(style) => writing.format(style) && triggerHaptic("selection")}
    />
  );
}

/**
 * `floating` covers the full width, so "box-none" lets presses beside the picker and the bar reach
 * the conversation underneath. Its `bottom` of 100% puts its lower edge on the top edge of the
 * panel.
 */
const styles = StyleSheet.create({
  // Above the panel, so that the conversation keeps its place when they come and go.
  floating: {
    bottom: "100%",
    left: 0,
    paddingHorizontal: Spacing.two,
    pointerEvents: "box-none",
    position: "absolute",
    right: 0,
  },
  panel: {
    borderTopWidth: StyleSheet.hairlineWidth,
    paddingHorizontal: Spacing.two,
    paddingTop: Spacing.two,
  },
  wide: { paddingHorizontal: Spacing.three },
  row: { alignItems: "flex-end", flexDirection: "row", gap: Spacing.two },
  beforeField: { flexDirection: "row" },
});
