/*
 * Draws the small marks at the end of a chat's second line, in a fixed order from failed sending
 * to the unread badge. `RowMarks` decides which of them apply and works out one fill color that
 * badge and dot share. Most marks follow directly from the props; `UnreadBadge` alone remembers
 * what it drew last, to tell a changed count from a row that was given another chat.
 */
import { useEffect, useRef } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import type { ConversationSummary } from "../../db/conversationQueries";
import { t, tn } from "../../foundation/i18n";
import type { CallStatus } from "../../model/enumerations";
import { inkOn } from "../../ui/contrast";
import { Icon } from "../../ui/Icon";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";

const POP_IN = ZoomIn.springify().damping(14);

/** What stands at the end of a chat's second line: who wants something, and how the chat is kept. */
export function RowMarks({ item, call }: { item: ConversationSummary; call: CallStatus | null }) {
  const theme = useTheme();
  const { id, mutedUntil, pinnedAt, markedUnread } = item.conversation;
  // Muting has an end time, so a `mutedUntil` that has passed counts as not muted, just like null.
  // The comparison uses the clock at the moment of drawing.
  const isMuted = mutedUntil !== null && mutedUntil > Date.now();
  const fill = isMuted ? theme.textTertiary : theme.accent;
  // Badge and dot exclude each other: the badge needs a count above 0, the dot a count of exactly
  // 0 with `markedUnread` set. The @ also needs unread messages, so it goes away once they are
  // read.
  return (
    <>
      {item.hasFailed && <Mark icon="alert-circle" label={t("Not sent")} color={theme.danger} />}
      {item.mentionsMe && item.unread > 0 && (
        <Text accessibilityLabel={t("Mentions you")} style={[styles.mention, { color: theme.accent }]}>
          @
        </Text>
      )}
      {(call === "ringing" || call === "active") && <CallPill call={call} />}
      {isMuted && <Mark icon="notifications-off" label={t("Muted")} />}
      {pinnedAt !== null && <Mark icon="pin" label={t("Pinned")} isTilted />}
      <UnreadBadge chatId={id} count={item.unread} fill={fill} />
      {markedUnread && item.unread === 0 && (
        <View
          role="img"
          accessibilityLabel={t("Marked as unread")}
          style={[styles.dot, { backgroundColor: fill }]}
        />
      )}
    </>
  );
}

function Mark({
  icon,
  label,
  color,
  isTilted,
}: {
  icon: "alert-circle" | "notifications-off" | "pin";
  label: string;
  color?: string;
  isTilted?: boolean;
}) {
  const theme = useTheme();
  return (
    <View role="img" accessibilityLabel={label} style={isTilted && styles.tilted}>
      <Icon name={icon} size={15} color={color ?? theme.textTertiary} />
    </View>
  );
}

/**
 * Takes just the two states that `RowMarks` lets through; for any other call status no pill is
 * drawn.
 */
function CallPill({ call }: { call: "ringing" | "active" }) {
  const theme = useTheme();
  const isRinging = call === "ringing";
  const fill = isRinging ? theme.accent : theme.success;
  return (
    <Animated.View entering={POP_IN} style={[styles.pill, { backgroundColor: fill }]}>
      <Icon name="call" size={11} color={inkOn(fill)} />
      <Text style={[styles.pillText, { color: inkOn(fill) }]}>{isRinging ? t("Ringing") : t("In call")}</Text>
    </Animated.View>
  );
}

/** Pops when another message comes, but not when the list puts the chat on the screen. */
function UnreadBadge({ chatId, count, fill }: { chatId: string; count: number; fill: string }) {
  // Starts with the first props, so a badge that has just been mounted finds no difference and
  // appears without the pop.
  const drawn = useRef({ chatId, count });
  // From 3 to 4 in the same chat is news. If the row passes from a chat with 3 to another with 5,
  // the ids differ and nothing pops. A falling count, say 5 to 2, pops as well, since any
  // difference counts.
  const isNews = drawn.current.chatId === chatId && drawn.current.count !== count;
  // Runs after the drawing, so the comparison above still sees the previous values. Writing them
  // during the drawing would make every count look old.
  useEffect(() => {
    drawn.current = { chatId, count };
  }, [chatId, count]);

  // Must stay below the hooks. The component remains mounted at 0 and remembers it, so the step
  // from 0 to 1 pops too.
  if (count === 0) return null;
  // The count is the key: a new number mounts a new view, and only then does `entering` play.
  // Above 99 the text stays "99+", while screen readers still hear the exact number.
  return (
    <Animated.View
      key={count}
      entering={isNews ? POP_IN : undefined}
      role="img"
      accessibilityLabel={tn(count, "1 unread message", "{count} unread messages")}
      style={[styles.badge, { backgroundColor: fill }]}
    >
      <Text style={[styles.count, { color: inkOn(fill) }]}>{count > 99 ? "99+" : count}</Text>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  mention: { fontFamily: Fonts.bold, fontSize: 15 },
  tilted: { transform: [{ rotate: "45deg" }] },
  dot: { borderRadius: 6, height: 12, width: 12 },
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.one,
    paddingHorizontal: Spacing.two,
    paddingVertical: 2,
  },
  pillText: { fontFamily: Fonts.semibold, fontSize: 11 },
  badge: {
    alignItems: "center",
    borderRadius: Radius.pill,
    justifyContent: "center",
    minHeight: 20,
    minWidth: 20,
    paddingHorizontal: 6,
  },
  count: { fontFamily: Fonts.bold, fontSize: 12 },
});
