/*
 * Draws one call of the history as two neighbouring buttons: the wide one hands the call to
 * `onCall`, the small one at the end opens its chat. Title, time and colour are derived from the
 * entry at each render and shared by the visible text and the spoken labels. The row keeps no
 * state of its own and is memoized, so it relies on its parent to pass the same objects and the
 * same callback as long as nothing has changed.
 */
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import { ChatPicture } from "../../chats/ChatPicture";
import { conversationTitle } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { goToChat } from "../../links/goToChat";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { Divider } from "../../ui/controls/Divider";
import { formatTime } from "../../ui/dates";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Spacing, useTheme } from "../../ui/theme";
import type { CallEntry } from "./callHistory";

interface CallHistoryRowProps {
  call: CallEntry;
  /**
   * Compared by identity: a new map renders the row again, while a change inside the same map
   * would go unnoticed.
   */
  usersById: ReadonlyMap<string, User>;
  meId: string;
  /**
   * The line is drawn above the row, so the first one of a group goes without.
   */
  hasDivider: boolean;
  /**
   * Gets the entry back, so that a single function can serve all rows. A new closure for each row
   * would defeat the memo.
   */
  onCall: (call: CallEntry) => void;
}

/**
 * Also part of `TEXT_START`, so the divider follows when the picture changes its size.
 */
const PICTURE = 48;

/** Calls back when it is tapped. */
export const CallHistoryRow = memo(function CallHistoryRow(props: CallHistoryRowProps) {
  const { call, usersById, meId, hasDivider, onCall } = props;
  const theme = useTheme();
  const { conversationId, memberIds, content, isOutgoing, isMissed, summary } = call;
  // Puts the flat fields of the call into the shape of a conversation that the title and the
  // picture both take.
  const chat = {
    ...{ id: conversationId, kind: call.conversationKind, noteToSelf: false },
    ...{ name: call.conversationName, avatarBlobId: call.avatarBlobId },
  };
  // Also goes to the picture and into the spoken labels, so all of them name the chat alike.
  const title = conversationTitle(chat, memberIds, usersById, meId);
  const time = formatTime(call.at);
  const isVideo = content.kind === "video";
  // A missed call has its arrow and summary in this colour, and its title as well; otherwise the
  // title keeps its normal one.
  const color = isMissed ? theme.danger : theme.textSecondary;
  return (
    <View>
      {hasDivider && <Divider inset={TEXT_START} />}
      <View style={styles.row}>
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={
            isOutgoing
              ? t("Outgoing: {summary} to {title}, {time}", { summary, title, time })
              : t("Incoming: {summary} from {title}, {time}", { summary, title, time })
          }
          accessibilityHint={isVideo ? t("Calls back with video") : t("Calls back")}
          {...ROW_FOCUS}
          dimTo={0.96}
          scaleTo={0.985}
          onPress={() => onCall(call)}
          style={styles.call}
        >
          <ChatPicture
            item={{ conversation: chat, memberIds }}
            size={PICTURE}
            {...{ title, usersById, meId }}
          />
          <View style={styles.words}>
            <ThemedText numberOfLines={1} style={[styles.title, isMissed && { color }]}>
              {title}
            </ThemedText>
            <View style={styles.line}>
              <View style={styles.arrow}>
                <Icon name={isOutgoing ? "arrow-up" : "arrow-down"} size={13} color={color} />
              </View>
              <ThemedText type="small" numberOfLines={2} style={[styles.summary, { color }]}>
                {summary}
              </ThemedText>
            </View>
          </View>
          <ThemedText type="small" tertiary style={styles.time}>
            {time}
          </ThemedText>
          <Icon name={isVideo ? "videocam" : "call"} size={18} color={theme.accent} />
        </PressableScale>
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("Open the chat with {title}", { title })}
          {...ROW_FOCUS}
          hitSlop={8}
          scaleTo={0.9}
          onPress={() => goToChat(conversationId)}
          style={styles.info}
        >
          <Icon name="information-circle-outline" size={22} color={theme.textTertiary} />
        </PressableScale>
      </View>
    </View>
  );
});

/**
 * Where the words begin: left padding, picture, and the gap of 12 in `styles.call`. These have to
 * change together, or the divider no longer lines up with the title. Standing below the component
 * is fine, as it is read when a row renders, after the module has loaded.
 */
const TEXT_START = Spacing.four + PICTURE + 12;

/**
 * The turn by 45 degrees makes "arrow-up" point up and to the right for outgoing calls, and
 * "arrow-down" down and to the left for incoming ones. `minWidth: 0` lets long names shrink and be
 * cut off instead of pushing the time and the icons out of the row.
 */
const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", paddingRight: 12 },
  call: {
    alignItems: "center",
    flex: 1,
    flexDirection: "row",
    gap: 12,
    minWidth: 0,
    outlineOffset: -2,
    paddingLeft: Spacing.four,
    paddingRight: Spacing.one,
    paddingVertical: 10,
  },
  words: { flex: 1, gap: Spacing.half, minWidth: 0 },
  title: { fontFamily: Fonts.semibold },
  line: { alignItems: "center", flexDirection: "row", gap: Spacing.one },
  arrow: { transform: [{ rotate: "45deg" }] },
  summary: { flexShrink: 1 },
  time: { fontVariant: ["tabular-nums"], marginRight: -4 },
  info: { padding: Spacing.two },
});
