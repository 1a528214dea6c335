/*
 * Draws a message as a coloured bubble: the quoted message, then the body, then the meta line, all
 * inside one MessageSurface. The row's message decides whether the body ends in running text. If
 * it does, blank room goes behind the last words and the meta line is pulled up over that room.
 * The look is picked by whether the message is one's own, and its colours go to all three parts.
 */
import { StyleSheet, type ViewStyle } from "react-native";
import { Radius } from "../ui/theme";
import { type BubbleLook, useBubbleLook } from "./bubbleLook";
import { EndRoom } from "./EndRoom";
import { endsInText, MessageBody } from "./MessageBody";
import { MessageSurface } from "./MessageSurface";
import { MetaLine } from "./MetaLine";
import { metaOf } from "./messageMeta";
import type { MessageBubbleProps } from "./messageProps";
import { QuotedMessage } from "./QuotedMessage";

/** The coloured shape with what the message says, what it answers, and its small line. */
export function Bubble({ message }: { message: MessageBubbleProps }) {
  const { row, isMine, receipt } = message;
  const look = useBubbleLook(isMine);
  // The receipt is handed on for one's own messages; for other people's, null goes in.
  const meta = metaOf(row, isMine ? receipt : null);
  // This drives both EndRoom and the negative margin, and the two must agree: the margin alone
  // would lay the line over words, the blanks alone would leave a gap.
  const isMetaInText = endsInText(row.message);
  return (
    <MessageSurface message={message} style={[styles.bubble, fillOf(look), cornersOf(message)]}>
      <QuotedMessage message={message} look={look} />
      <MessageBody message={message} look={look} end={isMetaInText && <EndRoom meta={meta} />} />
      <MetaLine
        message={message}
        meta={meta}
        color={look.meta}
        readColor={look.readTick}
        style={[styles.meta, isMetaInText && styles.metaInText]}
      />
    </MessageSurface>
  );
}

function fillOf({ fill, gradient }: BubbleLook): ViewStyle {
  // With a gradient the plain fill is still set beneath it, so the bubble keeps a colour where the
  // gradient is not drawn.
  if (!gradient) return { backgroundColor: fill };
  return {
    backgroundColor: fill,
    backgroundImage: `linear-gradient(to bottom right, ${gradient[0]}, ${gradient[1]})`,
  };
}

const JOINED_CORNER_RADIUS = 6;

/** Where a bubble joins another of its run, on its sender's side, it is hardly rounded. */
function cornersOf({ isMine, row }: MessageBubbleProps): ViewStyle {
  // An own message in the middle of a run gets 6 at both right corners; its left ones keep
  // Radius.lg from styles.bubble.
  const top = row.continuesGroup ? JOINED_CORNER_RADIUS : Radius.lg;
  const bottom = row.continuedByNext ? JOINED_CORNER_RADIUS : Radius.lg;
  return isMine
    ? { borderTopRightRadius: top, borderBottomRightRadius: bottom }
    : { borderTopLeftRadius: top, borderBottomLeftRadius: bottom };
}

const styles = StyleSheet.create({
  bubble: {
    borderRadius: Radius.lg,
    paddingBottom: 7,
    paddingHorizontal: 13,
    paddingTop: 8,
  },
  meta: { alignSelf: "flex-end", marginTop: 1 },
  // Over the room that the text leaves at its end.
  metaInText: { marginTop: -14 },
});
