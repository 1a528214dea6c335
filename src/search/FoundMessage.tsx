/*
 * Draws one search result as a row: the sender's picture, the chat's title, the time, and an
 * excerpt with the matches set off. A tap opens the chat at that very message. The list supplies
 * the find and looks up its sender, who may be unknown; the picture then falls back on the chat.
 */
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import { Entrance } from "../bubbles/Entrance";
import type { User } from "../db/peopleQueries";
import type { SearchHit } from "../db/search";
import { t } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Avatar } from "../ui/Avatar";
import { formatListStamp } from "../ui/dates";
import { ROUND_ROW } from "../ui/listRows";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { Snippet } from "./Snippet";

/**
 * A hit knows its chat by id alone; the search list looks up the titles and adds them before
 * drawing.
 */
export interface Find extends SearchHit {
  /** Of its chat. */
  title: string;
}

interface FoundMessageProps {
  find: Find;
  /**
   * Undefined when the sender's id is not among the known users.
   */
  sender: User | undefined;
  isMine: boolean;
}

/**
 * The list grows ten rows at a time. Rows already drawn are skipped as long as they get the same
 * find and sender objects.
 */
export const FoundMessage = memo(function FoundMessage({ find, sender, isMine }: FoundMessageProps) {
  const theme = useTheme();
  // The excerpt still carries the control characters around its matches, so it has to go through
  // `Snippet` and not into a plain text.
  const { conversationId, messageId, title, at, snippet } = find;
  return (
    <Entrance kind="fade">
      <PressableScale
        accessibilityRole="button"
        {...ROW_FOCUS}
        scaleTo={0.985}
        onPress={() => goToChat(conversationId, { messageId })}
        style={styles.row}
      >
        <Avatar
          id={sender?.id ?? conversationId}
          name={sender?.displayName ?? title}
          size={44}
          avatarBlobId={sender?.avatarBlobId}
        />
        <View style={styles.words}>
          <View style={styles.head}>
            <ThemedText numberOfLines={1} style={styles.title}>
              {title}
            </ThemedText>
            <ThemedText type="caption" tertiary>
              {formatListStamp(at)}
            </ThemedText>
          </View>
          <Snippet
            lead={`${isMine ? t("You") : (sender?.displayName ?? "")}: `}
            text={snippet}
            color={theme.textSecondary}
            matchColor={theme.text}
          />
        </View>
      </PressableScale>
    </Entrance>
  );
});

/**
 * The title takes the width that the time leaves, so a long one is cut short and the time stays
 * whole.
 */
const styles = StyleSheet.create({
  row: { ...ROUND_ROW, paddingVertical: 10 },
  words: { flex: 1, gap: Spacing.half, minWidth: 0 },
  head: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  title: { flex: 1, fontFamily: Fonts.semibold },
});
