import { type ReactNode, useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { Message } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import { previewOf } from "../media-pipeline/contentMedia";
import { mentionsOf } from "../model/mentions";
import { Icon } from "../ui/Icon";
import { Fonts } from "../ui/theme";
import type { BubbleLook } from "./bubbleLook";
import { MESSAGE_TEXT, scaledText, useBubbleStyle } from "./bubbleStyle";
import { LinkedText } from "./LinkedText";
import { LinkPreviewCard } from "./LinkPreviewCard";
import type { MessageBubbleProps } from "./messageProps";
import { displayText } from "./messageText";

interface MessageBodyProps {
  message: MessageBubbleProps;
  look: BubbleLook;
  /** Goes on in the last line of a text. */
  end: ReactNode;
}

/** What stands in the bubble, by the kind of message. */
export function MessageBody({ message: { row, meId, joinedAt, onLongPress }, look, end }: MessageBodyProps) {
  const { textScale } = useBubbleStyle();
  const { message } = row;
  const text = displayText(message);
  const textStyle = [styles.text, scaledText(textScale), { color: look.text }];

  if (message.deletedAt !== null) {
    return (
      <Text style={[textStyle, styles.italic, { color: look.meta }]}>
        {text}
        {end}
      </Text>
    );
  }
  if (message.undecryptable) {
    const sentAt = message.serverTs ?? message.clientTs;
    return <StillSealed look={look} isFromBeforeMe={joinedAt !== undefined && sentAt < joinedAt} />;
  }
  if (message.kind !== "text") {
    return (
      <Text style={textStyle}>
        {text}
        {end}
      </Text>
    );
  }
  return (
    <TextMessage {...{ message, text, textStyle, look, meId, end }} onLongPress={() => onLongPress(row)} />
  );
}

interface TextMessageProps extends Pick<MessageBodyProps, "look" | "end"> {
  message: Message;
  text: string;
  textStyle: object;
  meId: string;
  onLongPress: () => void;
}

function TextMessage({
  message: { id, content },
  text,
  textStyle,
  look,
  meId,
  end,
  onLongPress,
}: TextMessageProps) {
  const mentions = useMemo(() => mentionsOf(content), [content]);
  const preview = useMemo(() => previewOf(content), [content]);
  const formatted = (
    <LinkedText
      id={id}
      text={text}
      style={textStyle}
      linkColor={look.link}
      mentions={mentions}
      meId={meId}
      mentionColor={look.text}
      ownMentionBackground={look.ownMention}
      codeBackground={look.card}
      quoteColor={look.quoteBar}
      spoilerColor={look.meta}
      onLongPress={onLongPress}
      isInList
      end={end}
    />
  );
  if (!preview) return formatted;
  return (
    <View style={styles.withPreview}>
      {formatted}
      <LinkPreviewCard
        key={id}
        preview={preview}
        image={preview.image}
        textColor={look.text}
        secondaryColor={look.meta}
        background={look.card}
        accent={look.link}
        onLongPress={onLongPress}
      />
    </View>
  );
}

/** Its key has not come, or never will. */
function StillSealed({ look, isFromBeforeMe }: { look: BubbleLook; isFromBeforeMe: boolean }) {
  const { textScale } = useBubbleStyle();
  const title = isFromBeforeMe ? t("Sent before you joined") : t("Waiting for this message");
  const hint = isFromBeforeMe
    ? t("Encrypted messages only open for people who were in the chat.")
    : t("It opens once the sender's phone is online.");
  return (
    <View accessible accessibilityLabel={title} style={styles.sealed}>
      <Icon name="lock-closed" size={14} color={look.meta} style={styles.lock} />
      <View style={styles.sealedWords}>
        <Text style={[styles.text, scaledText(textScale), styles.italic, { color: look.text }]}>{title}</Text>
        <Text style={[styles.hint, { color: look.meta }]}>{hint}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  text: { ...MESSAGE_TEXT, fontFamily: Fonts.regular },
  italic: { fontStyle: "italic" },
  withPreview: { gap: 6 },
  sealed: { flexDirection: "row", gap: 8, maxWidth: 260 },
  lock: { marginTop: 4 },
  sealedWords: { flexShrink: 1 },
  hint: { fontFamily: Fonts.regular, fontSize: 12, lineHeight: 16 },
});
