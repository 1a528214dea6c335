import { type GestureResponderEvent, Pressable, StyleSheet } from "react-native";
import type { MessageSurfaceProps } from "./messageProps";
import { ReactionPop } from "./ReactionPop";
import { LONG_PRESS_MS } from "./rowRules";
import { useDoubleTap } from "./useDoubleTap";

/** The part of a message that can be held for its options and tapped twice for a reaction. */
export function MessageSurface({ message, style, children }: MessageSurfaceProps) {
  const { row, onLongPress, doubleTapEmoji } = message;
  const { onTap, popKey } = useDoubleTap(message);
  return (
    <Pressable
      accessible={false} // what stands in it can be reached piece by piece
      delayLongPress={LONG_PRESS_MS}
      onPress={onTap}
      onLongPress={() => onLongPress(row)}
      style={({ pressed }) => [styles.surface, style, pressed && styles.pressed]}
    >
      {children}
      {popKey !== null && doubleTapEmoji && <ReactionPop key={popKey} emoji={doubleTapEmoji} />}
    </Pressable>
  );
}

export function isByMouse(_event: GestureResponderEvent): boolean {
  return false;
}

const styles = StyleSheet.create({
  surface: { maxWidth: "100%" },
  pressed: { opacity: 0.92 },
});
