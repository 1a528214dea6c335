/*
 * Draws the rows that tell of an event instead of showing a message: a sentence about the chat, or
 * a call with its time. Content arrives as loose JSON, so its fields are checked before use.
 * SystemNotice gets its sentence from `systemText` and turns into a button when there is a plan to
 * open; CallNotice has `callOf` bring the content into a fixed shape before `callText` words it.
 * Both put the day's pill on top when the row carries a label.
 */
import { Pressable, StyleSheet, Text, View } from "react-native";
import { isJsonObject } from "../model/json";
import { ROW_FOCUS } from "../platform/RowKeys";
import { formatTime } from "../ui/dates";
import { Icon } from "../ui/Icon";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import type { MessageBubbleProps } from "./messageProps";
import { callText, systemText } from "./notices";
import { DayPill } from "./RowHeadings";
import { WelcomeCard } from "./WelcomeCard";

/** What happened in the chat, in one sentence. */
export function SystemNotice({ row, usersById, meId, onOpenPlan, backdrop }: MessageBubbleProps) {
  const theme = useTheme();
  const { content } = row.message;
  const sentence = systemText(content, usersById, meId);
  // Content that is no object, or whose `planId` is not a string, leaves null here, and the
  // sentence stays plain text.
  const planId = isJsonObject(content) && typeof content.planId === "string" ? content.planId : null;
  // Needs both a plan and a handler. The result also picks the colour below, so the accent appears
  // just where a press does something.
  const openPlan = planId !== null && onOpenPlan ? () => onOpenPlan(planId) : null;
  const text = (
    <Text
      style={[
        styles.sentence,
        { color: openPlan ? theme.accent : theme.textSecondary },
        backdrop && [styles.pill, { backgroundColor: theme.surface }],
      ]}
    >
      {sentence}
    </Text>
  );
  // Without a plan, an empty sentence draws no text; otherwise it would still take up a line, and
  // over a backdrop show as an empty pill. The day and the welcome card do not depend on it.
  return (
    <View style={styles.row}>
      {row.dayLabel && <DayPill label={row.dayLabel} />}
      {openPlan ? (
        <Pressable {...ROW_FOCUS} accessibilityRole="button" hitSlop={6} onPress={openPlan}>
          {text}
        </Pressable>
      ) : (
        sentence !== "" && text
      )}
      {row.welcome && <WelcomeCard {...row.welcome} />}
    </View>
  );
}

/**
 * A missed call turns both icon and words to the danger colour. The time shown is the server's, or
 * the client's as long as there is none from the server.
 */
export function CallNotice({ row, meId }: MessageBubbleProps) {
  const theme = useTheme();
  const { content, serverTs, clientTs } = row.message;
  const call = callOf(content);
  return (
    <View style={styles.row}>
      {row.dayLabel && <DayPill label={row.dayLabel} />}
      <View style={[styles.call, { backgroundColor: theme.surface, borderColor: theme.border }]}>
        <Icon
          name={call.kind === "video" ? "videocam" : "call"}
          size={14}
          color={call.missed ? theme.danger : theme.accent}
        />
        <Text style={[styles.callText, { color: call.missed ? theme.danger : theme.textSecondary }]}>
          {callText(call, meId)}
        </Text>
        <Text style={[styles.callTime, { color: theme.textSecondary }]}>
          {formatTime(serverTs ?? clientTs)}
        </Text>
      </View>
    </View>
  );
}

/** As any version of the app may have written it. */
function callOf(content: unknown): Parameters<typeof callText>[0] {
  // Anything but an object counts as empty, which gives a voice call, not missed, of 0 ms and with
  // nobody busy. Types are not converted for the flag or the length: `{ kind: "video", missed: 1,
  // durationMs: "9" }` becomes a video call with `missed` false and `durationMs` 0.
  const fields = isJsonObject(content) ? content : {};
  return {
    kind: fields.kind === "video" ? "video" : "voice",
    missed: fields.missed === true,
    startedBy: String(fields.startedBy),
    durationMs: typeof fields.durationMs === "number" ? fields.durationMs : 0,
    busy: Array.isArray(fields.busy) ? fields.busy.map(String) : [],
  };
}

const styles = StyleSheet.create({
  row: { alignItems: "center", paddingHorizontal: Spacing.three, paddingVertical: 6 },
  sentence: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 17, textAlign: "center" },
  pill: { borderRadius: Radius.pill, overflow: "hidden", paddingHorizontal: 10, paddingVertical: 3 },
  call: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  callText: { fontFamily: Fonts.medium, fontSize: 13 },
  callTime: { fontFamily: Fonts.regular, fontSize: 11, fontVariant: ["tabular-nums"] },
});
