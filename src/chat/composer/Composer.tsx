import { type ComponentRef, type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import Animated, { FadeInDown, FadeOutUp } from "react-native-reanimated";
import { useStore } from "zustand";
import { formatExpiry } from "../../bubbles/expiry";
import { LinkPreviewCard } from "../../bubbles/LinkPreviewCard";
import { t } from "../../foundation/i18n";
import { LIMITS } from "../../model/limits";
import type { WritingKey } from "../../platform/contracts";
import { KeptFocus } from "../../platform/KeptFocus";
import { WritingField } from "../../platform/WritingField";
import { triggerHaptic } from "../../ui/haptics";
import { Icon } from "../../ui/Icon";
import { Glass, useBottomSpace } from "../../ui/layout";
import { whenSheetsSettled } from "../../ui/sheets";
import { Fonts, Spacing, useTheme } from "../../ui/theme";
import { useDesktop } from "../../ui/useDesktop";
import { ComposerBanner } from "./ComposerBanner";
import { FormatBar } from "./FormatBar";
import { firstUrl } from "./linkPreview";
import { MentionPicker, type PersonToMention } from "./MentionPicker";
import type { PreviewMaker } from "./PreviewMaker";
import { SendButton } from "./SendButton";
import { type FormatStyle, formatsAround } from "./toggleFormat";
import { useMentionSearch } from "./useMentionSearch";
import type { Writing, WrittenText } from "./Writing";

interface ComposerProps {
  writing: Writing;
  previews: PreviewMaker;
  /** The message being edited. */
  editing: (WrittenText & { id: string }) | null;
  onCancelEdit: () => void;
  /** The message being answered, in a line. */
  replyingTo: { id: string; name: string; text: string } | null;
  onCancelReply: () => void;
  peopleToMention: PersonToMention[];
  linkPreviews: boolean;
  /** How long messages last in this chat. */
  expireSeconds: number | null;
  onSend: () => void;
  onSendLater: () => void;
}

type Field = ComponentRef<typeof TextInput>;

const FOCUS_DELAY_MS = 30;

/** The panel at the foot of a chat where messages are written. A key press draws only what it changes. */
export function Composer({
  writing,
  previews,
  editing,
  replyingTo,
  peopleToMention,
  ...props
}: ComposerProps) {
  const theme = useTheme();
  const bottomSpace = useBottomSpace(Spacing.two);
  const field = useRef<Field>(null);
  const isBlank = useStore(writing.state, ({ text }) => text.trim() === "");
  const mentionSearch = useMentionSearch(writing, peopleToMention);

  useLayoutEffect(() => writing.edit(editing), [writing, editing]);
  const workedOnId = editing?.id ?? replyingTo?.id;
  // A draft may have an answered message too: opening its chat brings up no keyboard.
  const knownId = useRef(workedOnId);
  useEffect(() => {
    const isNew = workedOnId !== knownId.current;
    knownId.current = workedOnId;
    if (workedOnId && isNew) return focusAfterSheets(field);
  }, [workedOnId]);

  const takeKey = (key: WritingKey) => {
    if (mentionSearch.takeKey(key)) return true;
    if (key === "Enter") {
      if (!isBlank) props.onSend();
      return true;
    }
    if (key !== "Escape" || !(editing || replyingTo)) return false;
    if (editing) props.onCancelEdit();
    else props.onCancelReply();
    return true;
  };

  return (
    <Glass
      style={[
        styles.panel,
        { borderTopColor: theme.border, paddingBottom: bottomSpace },
        useDesktop() && styles.wide,
      ]}
    >
      <PreviewOfLink writing={writing} previews={previews} isOn={props.linkPreviews && !editing} />
      <KeptFocus>
        <MentionPicker
          candidates={mentionSearch.candidates}
          marked={mentionSearch.marked}
          onPick={(person) => {
            writing.pickMention(person);
            field.current?.focus();
          }}
        />
        <FormatTools writing={writing} />
      </KeptFocus>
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
        <MessageField ref={field} writing={writing} expireSeconds={props.expireSeconds} onKey={takeKey} />
        <KeptFocus>
          <SendButton
            isEditing={editing !== null}
            disabled={isBlank}
            onSend={props.onSend}
            onSendLater={editing ? undefined : props.onSendLater}
          />
        </KeptFocus>
      </View>
    </Glass>
  );
}

/** "Reply" and "Edit" stand in a sheet, which hands the focus back to where it was when it has gone. */
function focusAfterSheets(field: RefObject<Field | null>) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  void whenSheetsSettled().then(() => {
    if (!isOver) timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
  });
  return () => {
    isOver = true;
    clearTimeout(timer);
  };
}

interface MessageFieldProps {
  ref: RefObject<Field | null>;
  writing: Writing;
  expireSeconds: number | null;
  onKey: (key: WritingKey) => boolean;
}

function MessageField({ ref, writing, expireSeconds, onKey }: MessageFieldProps) {
  const theme = useTheme();
  const text = useStore(writing.state, (state) => state.text);
  const placedSelection = useStore(writing.state, (state) => state.placedSelection);
  const label = expireSeconds ? t("Disappearing message") : t("Message");
  return (
    <View style={[styles.field, { backgroundColor: theme.surface, borderColor: theme.border }]}>
      {expireSeconds ? (
        <View
          accessible
          accessibilityRole="image"
          accessibilityLabel={t("Disappearing messages: {value}", { value: formatExpiry(expireSeconds) })}
          style={styles.timer}
        >
          <Icon name="timer-outline" size={18} color={theme.textTertiary} />
        </View>
      ) : null}
      <WritingField
        ref={ref}
        accessibilityLabel={label}
        placeholder={label}
        placeholderTextColor={theme.textTertiary}
        maxLength={LIMITS.MAX_TEXT_CHARS}
        value={text}
        selection={placedSelection ?? undefined}
        onChangeText={(typed) => writing.type(typed)}
        onSelectionChange={({ nativeEvent }) => writing.select(nativeEvent.selection)}
        onKey={onKey}
        style={[styles.input, { color: theme.text }]}
      />
    </View>
  );
}

function FormatTools({ writing }: { writing: Writing }) {
  const hasSelection = useStore(
    writing.state,
    ({ text, selection }) => selection.start !== selection.end && selection.end <= text.length,
  );
  const active = useStore(writing.state, ({ text, selection }) => formatsAround(text, selection).join());
  if (!hasSelection) return null;
  return (
    <FormatBar
      active={active.split(",") as FormatStyle[]}
      onFormat={(style) => writing.format(style) && triggerHaptic("selection")}
    />
  );
}

interface PreviewOfLinkProps {
  writing: Writing;
  previews: PreviewMaker;
  isOn: boolean;
}

function PreviewOfLink({ writing, previews, isOn }: PreviewOfLinkProps) {
  const theme = useTheme();
  const link = useStore(writing.state, ({ text }) => (isOn ? firstUrl(text) : null));
  const preview = useStore(previews.ready);
  useEffect(() => previews.follow(link), [previews, link]);
  useEffect(() => () => previews.forget(), [previews]);
  if (!preview) return null;
  const { image } = preview;
  return (
    <Animated.View entering={FadeInDown.duration(180)} exiting={FadeOutUp.duration(140)} style={styles.above}>
      <LinkPreviewCard
        preview={preview}
        image={
          image && {
            blobId: image.placeholderId,
            ...{ mime: image.mime, size: 0, width: image.width, height: image.height, localUri: image.uri },
          }
        }
        textColor={theme.text}
        secondaryColor={theme.textSecondary}
        background={theme.surface}
        accent={theme.accent}
        onDismiss={() => previews.dismiss()}
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  panel: {
    borderTopWidth: StyleSheet.hairlineWidth,
    paddingHorizontal: Spacing.two,
    paddingTop: Spacing.two,
  },
  wide: { paddingHorizontal: Spacing.three },
  above: { maxWidth: 560, paddingBottom: Spacing.two },
  row: { alignItems: "flex-end", flexDirection: "row", gap: Spacing.two },
  field: {
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    flex: 1,
    flexDirection: "row",
    minHeight: 44,
    minWidth: 0,
  },
  timer: { alignSelf: "flex-end", justifyContent: "center", height: 42, paddingLeft: 12 },
  input: {
    flex: 1,
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 22,
    maxHeight: 140,
    minHeight: 40,
    minWidth: 0,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
});
