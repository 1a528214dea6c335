/*
 * Draws one chat as a pressable row: picture, title with time, and a second line with preview and
 * marks. The row works from its props and keeps only the hover state itself. The picture is split
 * off into `LivePicture`, which alone listens to the presence store, so somebody coming online
 * redraws the picture and not the whole row. Text for the second line comes from `chatPreview`,
 * and `RowMarks` adds what stands at its end.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import type { ConversationSummary } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { CallStatus } from "../../model/enumerations";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { usePresenceStore } from "../../sync/presence";
import { formatListStamp } from "../../ui/dates";
import { ROUND_ROW } from "../../ui/listRows";
import { PressableScale, type PressableScaleProps } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Spacing, useTheme } from "../../ui/theme";
import { isBirthday } from "../birthdays";
import { ChatPicture } from "../ChatPicture";
import { TypingDots } from "../TypingDots";
import { chatPreview } from "./chatPreview";
import { isUnread } from "./isUnread";
import { RowMarks } from "./RowMarks";

/**
 * Just these four props pass through to `PressableScale`; press feedback, hover and style belong
 * to the row.
 */
interface ConversationRowProps
  extends Pick<
    PressableScaleProps,
    "onPress" | "onLongPress" | "accessibilityActions" | "onAccessibilityAction"
  > {
  item: ConversationSummary;
  title: string;
  usersById: ReadonlyMap<string, User>;
  meId: string;
  /** YYYY-MM-DD: dates and birthdays are drawn anew after midnight. */
  today: string;
  /**
   * Takes the second line before anything else: while it is true, neither the draft nor the last
   * message shows there.
   */
  typing: boolean;
  /**
   * Null means there is no draft. The row tests for null and not for emptiness, so any string,
   * even an empty one, replaces the preview and brings the "Draft: " label.
   */
  draft: string | null;
  call?: CallStatus | null;
  /** Open beside the list, in wide windows. */
  selected?: boolean;
}

/**
 * Exported because the entries above the list give their icon column this width, which puts their
 * labels in line with the chat titles.
 */
export const AVATAR_SIZE = 52;

/** One chat in a list. */
export function ConversationRow({
  item,
  title,
  usersById,
  meId,
  today,
  typing,
  draft,
  call = null,
  selected = false,
  ...pressable
}: ConversationRowProps) {
  const theme = useTheme();
  const [isHovered, setHovered] = useState(false);
  // `lastMessage` can be missing in a chat without messages; then the row has no time. When a
  // message has no `serverTs`, the stamp falls back to its `clientTs`.
  const { conversation, lastMessage, memberIds } = item;
  const looksUnread = isUnread(item);
  // A chat with oneself can also be of kind "direct", so it is ruled out separately. For it and
  // for groups `other` stays undefined, and no birthday cake is added to the title.
  const isDirect = conversation.kind === "direct" && !conversation.noteToSelf;
  const other = isDirect ? usersById.get(memberIds.find((id) => id !== meId) ?? "") : undefined;
  // In the style list the selected color comes after the hover color, so the open chat keeps its
  // own background under the mouse.
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ selected }}
      aria-current={selected ? "page" : undefined}
      aria-keyshortcuts="Shift+F10"
      {...ROW_FOCUS}
      {...pressable}
      dimTo={0.96}
      scaleTo={0.985}
      onHoverIn={() => setHovered(true)}
      onHoverOut={() => setHovered(false)}
      style={[
        styles.row,
        isHovered && { backgroundColor: theme.surface },
        selected && { backgroundColor: theme.accentSoft },
      ]}
    >
      <LivePicture item={item} title={title} usersById={usersById} meId={meId} typing={typing} />
      <View style={styles.lines}>
        <View style={styles.line}>
          <ThemedText numberOfLines={1} style={[styles.title, looksUnread && styles.unreadTitle]}>
            {isBirthday(other?.birthday, today) ? `${title} 🎂` : title}
          </ThemedText>
          {lastMessage && (
            <ThemedText type="caption" tertiary style={looksUnread && { color: theme.accent }}>
              {formatListStamp(lastMessage.serverTs ?? lastMessage.clientTs)}
            </ThemedText>
          )}
        </View>
        <View style={styles.line}>
          {typing ? (
            <View style={[styles.typing]}>
              <TypingDots color={theme.accent} />
              <ThemedText style={[styles.preview, { color: theme.accent }]}>{t("typing")}</ThemedText>
            </View>
          ) : (
            <ThemedText numberOfLines={1} secondary={!looksUnread} style={styles.preview}>
              {draft === null ? (
                chatPreview(item, usersById, meId)
              ) : (
                <>
                  <ThemedText style={[styles.draft, { color: theme.danger }]}>{t("Draft: ")}</ThemedText>
                  {draft}
                </>
              )}
            </ThemedText>
          )}
          <RowMarks item={item} call={call} />
        </View>
      </View>
    </PressableScale>
  );
}

interface LivePictureProps
  extends Pick<ConversationRowProps, "item" | "title" | "usersById" | "meId" | "typing"> {}

function LivePicture({ typing, ...picture }: LivePictureProps) {
  const { conversation, memberIds } = picture.item;
  // Undefined when the chat has no member but oneself; the selector below then answers false.
  const otherId = memberIds.find((memberId) => memberId !== picture.meId);
  // The selector reduces the presence map to one boolean, so its result changes only when this
  // person comes or goes, whatever happens to others. People without an entry in the map count as
  // not online, and groups never show as online.
  const isOnline = usePresenceStore(
    ({ byUser }) =>
      conversation.kind === "direct" && otherId !== undefined && byUser[otherId]?.online === true,
  );
  // Typing wins over online, so the picture shows one state at a time.
  return (
    <ChatPicture {...picture} size={AVATAR_SIZE} presence={typing ? "typing" : isOnline ? "online" : null} />
  );
}

const styles = StyleSheet.create({
  row: { ...ROUND_ROW, paddingVertical: 10 },
  lines: { flex: 1, gap: 3, minWidth: 0 },
  line: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  title: { flex: 1, fontFamily: Fonts.semibold },
  unreadTitle: { fontFamily: Fonts.bold },
  preview: { flex: 1, fontSize: 14, lineHeight: 20 },
  typing: { alignItems: "center", flex: 1, flexDirection: "row", gap: 6 },
  draft: { fontFamily: Fonts.medium, fontSize: 14, lineHeight: 20 },
});
