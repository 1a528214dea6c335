/*
 * Does the swipe to reply in a browser by writing styles straight to the DOM elements. A pointer
 * press starts followFinger, whose callbacks keep the armed flag for that one touch. Moves draw
 * the row and arrows without a React render for each step, and the end answers if armed, then
 * draws everything back to rest with a transition.
 */
import { type ComponentRef, type RefObject, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import type { SwipeToReplyProps } from "../platform/contracts";
import { followFinger, type Touch } from "../platform/followFinger.web";
import { triggerHaptic } from "../ui/haptics";
import { ReplyArrow } from "./ReplyArrow";
import { arrowLook, REPLY_DISTANCE, rowOffset, SCROLL_STARTS, SWIPE_STARTS } from "./swipeDistance";

type ViewRef = RefObject<ComponentRef<typeof View> | null>;

const SPRING_BACK = "transform 280ms cubic-bezier(0.2, 1.2, 0.4, 1), opacity 200ms";

/**
 * A finger's drag to either side answers the message. By hand: a gesture for each row, as on the phone, would take a
 * third of the time in which a chat opens.
 */
export function SwipeToReply({ onReply, align, testID, style, children }: SwipeToReplyProps) {
  const row: ViewRef = useRef(null);
  // Both arrow refs stay null until the first swipe has mounted the arrows. setStyle skips a null
  // ref, so drawing before that moves the row alone.
  const left: ViewRef = useRef(null);
  const right: ViewRef = useRef(null);
  const [wasSwiped, setWasSwiped] = useState(false);

  const draw = (offset: number, isArmed: boolean, transition: string) => {
    // The empty string removes the inline transform at rest instead of leaving a shift of zero.
    setStyle(row, { transform: offset === 0 ? "" : `translateX(${offset}px)`, transition });
    setStyle(left, { ...arrowStyle(offset, offset, isArmed), transition });
    setStyle(right, { ...arrowStyle(offset, -offset, isArmed), transition });
  };
  const follow = (down: Touch) => {
    // Lives in the closure of one touch, so an earlier swipe cannot leave the next one armed.
    let isArmed = false;
    followFinger(down, {
      swipeStarts: SWIPE_STARTS,
      scrollStarts: SCROLL_STARTS,
      onMove(travel) {
        setWasSwiped(true);
        const offset = rowOffset(travel);
        const isFar = Math.abs(offset) >= REPLY_DISTANCE;
        // Sounds on the step from unarmed to armed alone; further moves beyond the distance find
        // isArmed already true.
        if (isFar && !isArmed) triggerHaptic("light");
        isArmed = isFar;
        // The empty transition clears SPRING_BACK from an earlier release; with it still set, the
        // row would trail behind the finger.
        draw(offset, isArmed, "");
      },
      onEnd(isCancelled) {
        if (isArmed && !isCancelled) onReply();
        // Runs for a cancelled touch too, so the row does not stay displaced.
        draw(0, false, SPRING_BACK);
      },
    });
  };

  return (
    <View
      ref={row}
      onPointerDown={({ nativeEvent }) => follow(nativeEvent)}
      testID={testID}
      style={[styles.row, align === "end" ? styles.atEnd : styles.atStart, style]}
    >
      {wasSwiped && (
        <>
          <View ref={left} style={[styles.arrow, styles.left]}>
            <ReplyArrow />
          </View>
          <View ref={right} style={[styles.arrow, styles.right]}>
            <ReplyArrow />
          </View>
        </>
      )}
      {children}
    </View>
  );
}

/** In the row, but it stays where it is while the row moves. */
function arrowStyle(offset: number, away: number, isArmed: boolean) {
  // The look follows away, the position follows offset. With the row at 30px the arrow gets
  // translateX(-30px), which cancels the shift it inherits. The translation stands before the
  // scale, so the scale does not change its length.
  const { opacity, scale } = arrowLook(away, isArmed);
  return { opacity: String(opacity), transform: `translateX(${-offset}px) scale(${scale})` };
}

function setStyle({ current }: ViewRef, style: Partial<CSSStyleDeclaration>) {
  // Covers the null ref and also narrows the type, as the ref is typed as a native View but holds
  // a DOM element here.
  if (current instanceof HTMLElement) Object.assign(current.style, style);
}

/** The browser keeps the scrolling; drags to the sides come here. */
const SIDEWAYS = { touchAction: "pan-y" } as object;

/**
 * The arrows start at opacity 0, so they stay unseen between being mounted and the first draw that
 * reaches them.
 */
const styles = StyleSheet.create({
  row: SIDEWAYS,
  atStart: { alignItems: "flex-start" },
  atEnd: { alignItems: "flex-end" },
  arrow: {
    bottom: 0,
    justifyContent: "center",
    opacity: 0,
    pointerEvents: "none",
    position: "absolute",
    top: 0,
    zIndex: -1,
  },
  left: { left: 4 },
  right: { right: 4 },
});
