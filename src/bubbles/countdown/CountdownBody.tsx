/*
 * Draws a countdown message as a card with an emoji, a title, the date and the time left.
 * CountdownBody parses the content and falls back to plain words if it does not fit. CountdownCard
 * then picks the clock: useNow while the moment is far off or long past, and LastHour with its own
 * timer by the second around it.
 */
import { useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { CountdownContent } from "../../model/content";
import { Fonts } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import type { BubbleLook } from "../bubbleLook";
import { CardHead } from "../CardHead";
import type { MessageBodyProps } from "../messageProps";
import { useCardWidth } from "../useCardWidth";
import { WordsBody } from "../WordsBody";
import { whenText } from "../whenText";
import { isTicking, LastHour } from "./LastHour";
import { TimeLeft } from "./TimeLeft";

/** A moment that the chat looks forward to. */
export function CountdownBody(props: MessageBodyProps) {
  const { id, content } = props.message.row.message;
  const countdown = useMemo(() => CountdownContent.safeParse(content).data, [content]);
  if (!countdown) return <WordsBody {...props} />;
  // The key gives another message a new card, so the clock state inside LastHour is not carried
  // over.
  return <CountdownCard key={id} countdown={countdown} look={props.look} />;
}

function CountdownCard({ countdown, look }: { countdown: CountdownContent; look: BubbleLook }) {
  const { title, emoji } = countdown;
  const at = Date.parse(countdown.at);
  const minWidth = useCardWidth();
  const now = useNow();
  // LastHour stays for a minute past the moment, so a render just after zero does not unmount it
  // before its last tick. An unreadable date fails isTicking as well, and the second branch then
  // draws no time at all.
  return (
    <View style={[styles.card, { minWidth }]}>
      <CardHead
        picture={
          <Text
            aria-hidden
            allowFontScaling={false}
            numberOfLines={1}
            style={[styles.emoji, { color: look.text }]}
          >
            {emoji || "⏳"}
          </Text>
        }
        title={title}
        detail={whenText(at)}
        look={look}
      />
      {isTicking(at, now) ? (
        <LastHour at={at} look={look} />
      ) : (
        !Number.isNaN(at) && <TimeLeft at={at} now={now} look={look} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 10, paddingTop: 2 },
  emoji: { fontFamily: Fonts.emoji, fontSize: 34, lineHeight: 42, maxWidth: 96 },
});
