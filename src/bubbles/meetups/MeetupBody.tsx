/*
 * Draws a meetup message as a card: a head with state, title, time and place, a chip for each
 * entry of RSVP_OPTIONS, and a link to the map. Content that does not parse as a meetup goes to
 * WordsBody instead. The reactions are sorted by answer once, and both the chips' faces and my own
 * choice are read from that result. A tap on a chip goes out through onAnswer; the card keeps no
 * copy of the answer.
 */
import { useMemo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { isMeetupLive, meetupWhen, RSVP_OPTIONS } from "../../foundation/rules/meetupRules";
import { MeetupContent } from "../../model/content";
import { Gradient } from "../../platform/Gradient";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Brand, Fonts, Spacing } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import type { MessageBodyProps } from "../messageProps";
import { LONG_PRESS_MS } from "../rowRules";
import { useCardWidth } from "../useCardWidth";
import { WordsBody } from "../WordsBody";
import { AnswerChip } from "./AnswerChip";
import { peopleByAnswer } from "./meetupAnswers";

/** A place and a time to meet, with what everybody answers. */
export function MeetupBody(props: MessageBodyProps) {
  const { look, message } = props;
  const { row, meId, onLongPress, onAnswer, onOpenMap } = message;
  const { content } = row.message;
  // safeParse does not throw; data is undefined when the content does not fit. The memo spares a
  // new parse when only the time or the look has changed.
  const meetup = useMemo(() => MeetupContent.safeParse(content).data, [content]);
  const people = useMemo(() => peopleByAnswer(row.reactions), [row.reactions]);
  const minWidth = useCardWidth();
  const now = useNow();
  // Must stay below the hooks above: React needs the same hooks in the same order on each render,
  // even if the content changes from valid to invalid.
  if (!meetup) return <WordsBody {...props} />;

  // NaN for a time that cannot be read. The checks below have to bear that.
  const at = Date.parse(meetup.at);
  const isLive = isMeetupLive(at, now);
  // Past its start and no longer live. A meetup that has begun but still runs is not done, so its
  // chips stay open. With NaN the comparison is false, and the card does not count as done.
  const isDone = !isLive && at < now;
  // Empty parts are dropped before joining, so no separator stands alone: an unreadable time
  // leaves just the place, and with neither the line is not drawn.
  const when = [Number.isNaN(at) ? "" : meetupWhen(at, now), meetup.place].filter(Boolean).join(" · ");
  // Shared by the head and the map link, so that holding either does the same as holding a chip.
  const hold = { delayLongPress: LONG_PRESS_MS, onLongPress: () => onLongPress(row) };
  return (
    <View style={[styles.card, { minWidth }]}>
      <PressableScale
        {...ROW_FOCUS}
        {...hold}
        accessibilityRole="button"
        onPress={() => onOpenMap(row)}
        scaleTo={0.98}
        style={styles.head}
      >
        <View style={styles.tile}>
          <Gradient colors={[Brand.cyan, "#5B4BFF"]} style={styles.fill}>
            <Icon name="navigate" size={20} color="#FFFFFF" />
          </Gradient>
        </View>
        <View style={styles.words}>
          <Text style={[styles.kicker, { color: look.meta }]}>
            {isDone ? t("MEETUP · DONE") : isLive ? t("MEETUP · ON") : t("MEETUP")}
          </Text>
          <Text numberOfLines={2} style={[styles.title, { color: look.text }]}>
            {meetup.title}
          </Text>
          {when !== "" && <Text style={[styles.when, { color: look.text }]}>{when}</Text>}
        </View>
      </PressableScale>
      <View style={styles.chips}>
        {RSVP_OPTIONS.map((option) => (
          <AnswerChip
            key={option.state}
            {...{ option, message, look, isDone }}
            userIds={people[option.state]}
            isChosen={people[option.state].includes(meId)}
            onPress={() => onAnswer(row.message.id, option.state)}
          />
        ))}
      </View>
      <Pressable
        {...ROW_FOCUS}
        {...hold}
        accessibilityRole="button"
        hitSlop={6}
        onPress={() => onOpenMap(row)}
        style={styles.link}
      >
        <Icon name="map-outline" size={14} color={look.meta} />
        <Text style={[styles.linkText, { color: look.meta }]}>{t("See it on the map")}</Text>
      </Pressable>
    </View>
  );
}

/**
 * The tile needs its hidden overflow to clip the gradient to the round corners. The words take the
 * width left beside it, and minWidth 0 lets them shrink below their natural width.
 */
const styles = StyleSheet.create({
  card: { gap: 10, paddingTop: 2 },
  head: { alignItems: "center", flexDirection: "row", gap: 10 },
  tile: { borderRadius: 14, height: 46, overflow: "hidden", width: 46 },
  fill: { alignItems: "center", flex: 1, justifyContent: "center" },
  words: { flex: 1, minWidth: 0 },
  kicker: { fontFamily: Fonts.semibold, fontSize: 11, letterSpacing: 0.6, lineHeight: 15 },
  title: { fontFamily: Fonts.bold, fontSize: 16, lineHeight: 21 },
  when: { fontFamily: Fonts.medium, fontSize: 13, lineHeight: 18 },
  chips: { flexDirection: "row", flexWrap: "wrap", gap: 6 },
  link: { alignItems: "center", alignSelf: "flex-start", flexDirection: "row", gap: Spacing.one },
  linkText: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 17 },
});
