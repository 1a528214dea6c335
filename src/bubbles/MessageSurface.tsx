import type { ReactNode } from "react";
import { Pressable, type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import { t } from "../foundation/i18n";
import { previewText } from "../model/contentRules";
import { isByMouse, MessageArea } from "./MessageArea";
import type { MessageBubbleProps } from "./MessageBubble";
import { ReactionPop } from "./ReactionPop";
import { useDoubleTap } from "./useDoubleTap";

interface MessageSurfaceProps {
  message: MessageBubbleProps;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export const LONG_PRESS_MS = 250;

/** The part of a message that can be held for its options and tapped twice for a reaction. */
export function MessageSurface({ message, style, children }: MessageSurfaceProps) {
  const { row, isMine, selecting, onLongPress, doubleTapEmoji } = message;
  const { onTap, popKey } = useDoubleTap(message);
  const openOptions = () => onLongPress(row);
  return (
    <MessageArea
      label={selecting ? null : shortTextOf(message)}
      side={isMine ? "left" : "right"}
      onOpen={openOptions}
      style={styles.area}
    >
      <Pressable
        accessible={false} // what stands in it can be reached piece by piece
        tabIndex={-1}
        delayLongPress={LONG_PRESS_MS}
        onPress={(event) => isByMouse(event) || onTap()}
        onLongPress={(event) => isByMouse(event) || openOptions()}
        style={({ pressed }) => [styles.surface, style, pressed && styles.pressed]}
      >
        {children}
      </Pressable>
      {popKey !== null && doubleTapEmoji && <ReactionPop key={popKey} emoji={doubleTapEmoji} />}
    </MessageArea>
  );
}

function shortTextOf({ row: { message } }: MessageBubbleProps): string {
  if (message.deletedAt !== null) return t("This message was deleted");
  return message.undecryptable
    ? t("Waiting for this message")
    : previewText(message.kind, message.content, t);
}

const styles = StyleSheet.create({
  area: { maxWidth: "100%" },
  surface: { cursor: "auto" },
  pressed: { opacity: 0.92 },
});
