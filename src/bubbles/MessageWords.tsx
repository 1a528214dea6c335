/*
 * Hands a message's text and mentions to LinkedText, with the colours taken from the bubble's
 * look. The text gets a long-press handler of its own that passes on the whole row, so holding the
 * words leads to the same `onLongPress` as holding the message around them.
 */
import type { Mention } from "../model/content";
import { LinkedText } from "./LinkedText";
import type { MessageBodyProps } from "./messageProps";
import { useTextStyle } from "./useTextStyle";

interface MessageWordsProps extends MessageBodyProps {
  text: string;
  mentions?: Mention[];
}

/** What somebody wrote, in the colours of its bubble. */
export function MessageWords({ message, look, end, text, mentions }: MessageWordsProps) {
  const { row, meId, onLongPress } = message;
  return (
    <LinkedText
      id={row.message.id}
      text={text}
      style={useTextStyle(look.text)}
      linkColor={look.link}
      mentions={mentions}
      meId={meId}
      mentionColor={look.text}
      ownMentionBackground={look.ownMention}
      codeBackground={look.card}
      quoteColor={look.quoteBar}
      spoilerColor={look.meta}
      onLongPress={() => onLongPress(row)}
      isInList
      end={end}
    />
  );
}
