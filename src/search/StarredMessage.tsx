/*
 * Draws one starred message as a row, with its sender, time and a preview of up to three lines. A
 * tap opens the chat at the message, while holding the row, opening its context menu or using the
 * accessibility action takes the star away. The row keeps no state: the star is changed through
 * the sync engine, and a toast confirms it.
 */
import { StyleSheet, View } from "react-native";
import type { Message } from "../db/messageQueries";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import { previewText } from "../model/contentRules";
import { ContextMenuArea } from "../platform/ContextMenuArea";
import { ROW_FOCUS } from "../platform/RowKeys";
import { getEngine } from "../sync/engineInUse";
import { Avatar } from "../ui/Avatar";
import { formatDayLabel, formatTime } from "../ui/dates";
import { Icon } from "../ui/Icon";
import { WIDE_ROW } from "../ui/listRows";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { toast } from "../ui/toast";

interface StarredMessageProps {
  message: Message;
  /**
   * Undefined when the sender isn't known: the row then says "Someone", and the picture is given
   * "?" as its name.
   */
  sender: User | undefined;
  isMine: boolean;
  /** The title of its chat, in a list of several. */
  chat: string | null;
}

/**
 * Shared by the picture and the text's start below, so that both move together when it changes.
 */
const AVATAR = 40;
const STAR = "#F2C94C";
/**
 * Where the words begin, for a list that wants to line something up with them: the outer spacing,
 * the picture's 40 and a gap of 12.
 */
export const STARRED_TEXT_START = Spacing.three + AVATAR + 12;

/** Leads to the message. Held, it loses its star. */
export function StarredMessage({ message, sender, isMine, chat }: StarredMessageProps) {
  const { id, conversationId, senderId, kind, content } = message;
  // The server's time comes first; a message that has none yet shows the time of the device it was
  // written on.
  const at = message.serverTs ?? message.clientTs;
  const label = isMine ? t("You") : (sender?.displayName ?? t("Someone"));
  // The engine is told the id and no wanted state, so this relies on the row standing for a
  // message that has its star. The engine is looked up at the moment of use, not while drawing.
  const unstar = () => {
    getEngine().toggleStar(id);
    toast(t("Unstarred"), "info");
  };
  // Removing the star has several ways in, since not everyone can hold a finger on a row. The
  // accessibility handler needn't look at the action's name, as a single one is declared.
  return (
    <ContextMenuArea onOpen={unstar}>
      <PressableScale
        accessibilityRole="button"
        accessibilityActions={[{ name: "unstar", label: t("Unstar") }]}
        onAccessibilityAction={unstar}
        aria-keyshortcuts="Shift+F10"
        {...ROW_FOCUS}
        scaleTo={0.99}
        dimTo={0.9}
        onPress={() => goToChat(conversationId, { messageId: id })}
        onLongPress={unstar}
        style={styles.row}
      >
        <Avatar
          id={senderId}
          name={sender?.displayName ?? "?"}
          size={AVATAR}
          avatarBlobId={sender?.avatarBlobId}
        />
        <View style={styles.words}>
          <View style={styles.head}>
            <ThemedText type="bodyStrong" numberOfLines={1} style={styles.label}>
              {chat === null ? label : `${label} · ${chat}`}
            </ThemedText>
            <ThemedText type="small" tertiary>
              {`${formatDayLabel(at)} ${formatTime(at)}`}
            </ThemedText>
          </View>
          <ThemedText secondary numberOfLines={3}>
            {previewText(kind, content, t)}
          </ThemedText>
        </View>
        <Icon name="star" size={16} color={STAR} />
      </PressableScale>
    </ContextMenuArea>
  );
}

/**
 * Name and time differ in text size, so they are aligned by baseline. The name takes the spare
 * width and is cut first.
 */
const styles = StyleSheet.create({
  row: { ...WIDE_ROW, paddingVertical: 12 },
  words: { flex: 1, gap: Spacing.half, minWidth: 0 },
  head: { alignItems: "baseline", flexDirection: "row", gap: Spacing.two },
  label: { flex: 1 },
});
