/*
 * Builds the body of a text message from up to three parts, top to bottom: the words, their
 * translation and a card for a linked page. Mentions and preview are derived from the message
 * content, while the translation is looked up separately in the message extras and may be absent.
 */
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { previewOf } from "../db/contentMedia";
import { mentionsOf } from "../model/mentions";
import { translationIn, useMessageExtras } from "../voice/messageExtras";
import { LinkPreviewCard } from "./LinkPreviewCard";
import { MessageWords } from "./MessageWords";
import type { MessageBodyProps } from "./messageProps";
import { displayText } from "./messageText";
import { TranslationNote } from "./TranslationNote";

/** Words as people wrote them, with the page that they link to. */
export function TextBody(props: MessageBodyProps) {
  const { message, look } = props;
  const { row, onLongPress } = message;
  const { id, content } = row.message;
  const mentions = useMemo(() => mentionsOf(content), [content]);
  const preview = useMemo(() => previewOf(content), [content]);
  const translation = useMessageExtras(({ translations }) => translationIn(translations, row.message));
  const words = { ...props, text: displayText(row.message), mentions };
  // The end element must appear once, in the last line of text. With a translation, the words get
  // null and the note takes it; otherwise it reaches the words through the spread props.
  const text = translation ? (
    <>
      <MessageWords {...words} end={null} />
      <TranslationNote translation={translation} look={look} end={props.end} />
    </>
  ) : (
    <MessageWords {...words} />
  );
  if (!preview) return text;
  // The card is keyed by message id, so another message in the same place mounts a new card
  // instead of inheriting the old one's state.
  return (
    <View style={styles.withPreview}>
      {text}
      <LinkPreviewCard
        key={id}
        preview={preview}
        image={preview.image}
        textColor={look.text}
        secondaryColor={look.meta}
        background={look.card}
        accent={look.link}
        onLongPress={() => onLongPress(row)}
      />
    </View>
  );
}

const styles = StyleSheet.create({ withPreview: { gap: 6 } });
