import { useRef } from "react";
import { StyleSheet, View } from "react-native";
import { followPress } from "../../platform/followFinger.web";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { LONG_PRESS_MS } from "../rowRules";
import type { OptionSurfaceProps } from "./optionProps";

/**
 * What is clicked to vote for an option. By hand: ten `Pressable`s in a row slow down scrolling, and take a slow click
 * for a long press.
 */
export function OptionSurface({ label, isChosen, onPress, onHold, style, children }: OptionSurfaceProps) {
  const wasHeld = useRef(false);
  if (!onPress) {
    // No button, which would keep fingers from the message behind it.
    return (
      <View role="group" aria-label={label} style={style}>
        {children}
      </View>
    );
  }
  return (
    <View
      {...ROW_FOCUS}
      accessibilityRole="button"
      aria-pressed={isChosen}
      aria-label={label}
      onPointerDown={({ nativeEvent }) => {
        wasHeld.current = false;
        const hold = () => {
          wasHeld.current = true;
          onHold();
        };
        followPress(nativeEvent, { holdMs: LONG_PRESS_MS, onTap() {}, onHold: hold });
      }}
      onClick={({ nativeEvent }: { nativeEvent: object }) => {
        // The browser knows a double click also where the first one kept the page busy for long.
        const isSecond = nativeEvent instanceof MouseEvent && nativeEvent.detail > 1;
        if (!wasHeld.current && !isSecond) onPress();
      }}
      style={[style, styles.button]}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ button: { cursor: "pointer", userSelect: "none" } });
