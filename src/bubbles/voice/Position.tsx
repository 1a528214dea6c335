/*
 * Shows where a voice message is and lets somebody move there, by touch, by arrow key or by a
 * screen reader's actions. The three ways end in the same seek, which takes seconds from the
 * start. A tap is worked out as a share of the measured width, so the children have to span the
 * whole length, while keys and actions move from the current time by a fixed step. Without seek,
 * taps and steps do nothing.
 */
import { type ReactNode, useRef } from "react";
import { type AccessibilityActionEvent, Pressable, type PressableProps, StyleSheet } from "react-native";
import { t } from "../../foundation/i18n";
import { formatClock } from "../../foundation/rules/voiceValues";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { TouchMargin } from "../../platform/TouchMargin";

interface PositionProps extends Pick<PressableProps, "delayLongPress" | "onLongPress"> {
  /** In seconds, like the next. */
  time?: number;
  length: number;
  /** Absent until there is something to play. */
  seek?: (seconds: number) => void;
  /** Drawn as wide as the whole sound is long. */
  children: ReactNode;
}

const STEP_S = 5;
const TOUCH_MARGIN = { bottom: 8, top: 10 };
const STEPS = [{ name: "increment" }, { name: "decrement" }];
const KEYS: Readonly<Record<string, number>> = { ArrowLeft: -STEP_S, ArrowRight: STEP_S };

/** A tap goes to the place under it. */
export function Position({ time = 0, length, seek, children, ...holding }: PositionProps) {
  // Refs, as neither the width nor the pressed point changes what is drawn. Both are written
  // before a tap ends and are read in goThere.
  const width = useRef(0);
  const pressedAt = useRef(0);
  const step = (seconds: number) => seek?.(time + seconds);
  const goThere = () => {
    // With a width of 240 and a sound of 20 s, a press at 60 gives 0.25 and so seeks to 5 s. NaN
    // fails the comparison below, as a negative number does.
    const place = pressedAt.current / width.current;
    if (place >= 0) seek?.(place * length); // the Enter key presses no place
  };
  return (
    <Pressable
      {...ROW_FOCUS}
      {...holding}
      accessibilityRole="adjustable"
      accessibilityLabel={t("Position in the voice message")}
      aria-valuemin={0}
      aria-valuemax={Math.round(length)}
      aria-valuenow={Math.round(time)}
      aria-valuetext={`${formatClock(time)} of ${formatClock(length)}`}
      accessibilityActions={STEPS}
      onAccessibilityAction={({ nativeEvent }: AccessibilityActionEvent) =>
        step(nativeEvent.actionName === "increment" ? STEP_S : -STEP_S)
      }
      onKeyDown={({ nativeEvent }) => nativeEvent.key in KEYS && step(KEYS[nativeEvent.key])}
      onLayout={({ nativeEvent }) => {
        width.current = nativeEvent.layout.width;
      }}
      onPressIn={({ nativeEvent }) => {
        pressedAt.current = nativeEvent.locationX;
      }}
      onPress={goThere}
      hitSlop={TOUCH_MARGIN}
      style={styles.position}
    >
      <TouchMargin size={TOUCH_MARGIN} />
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({ position: { alignSelf: "flex-start" } });
