import { type ComponentRef, useEffect, useEffectEvent, useRef } from "react";
import { View } from "react-native";
import { type HoldButtonProps, LONGEST_TAP_MS } from "./soundContracts";

/** Who holds it sees what it does: the name is for screen readers and keys, which tap. */
export function HoldButton({
  holdLabel: _,
  holdHint: __,
  tapLabel,
  onHold,
  onSlide,
  onRelease,
  onTap,
  onClick,
  style,
  ...view
}: HoldButtonProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  const hold = useEffectEvent(onHold);
  const slide = useEffectEvent(onSlide);
  const release = useEffectEvent(onRelease);
  const tap = useEffectEvent(onTap);
  const click = useEffectEvent(onClick);

  useEffect(() => {
    const button = ref.current;
    if (!(button instanceof HTMLElement)) return;
    const following = new AbortController();
    const follow = (down: PointerEvent) => {
      if (!down.isPrimary || down.button !== 0) return;
      const { pointerId, clientX, clientY, timeStamp } = down;
      const held = new AbortController();
      const signal = AbortSignal.any([held.signal, following.signal]);
      const end = (event: PointerEvent) => {
        if (event.pointerId !== pointerId) return;
        held.abort();
        if (event.type === "pointerup" && event.timeStamp - timeStamp < LONGEST_TAP_MS) click();
        else release();
      };
      const move = (event: PointerEvent) => {
        if (event.pointerId === pointerId) slide(event.clientX - clientX, event.clientY - clientY);
      };
      window.addEventListener("pointermove", move, { signal });
      window.addEventListener("pointerup", end, { signal });
      window.addEventListener("pointercancel", end, { signal });
      hold();
    };
    const press = (event: Event) => {
      const isByPointer = event instanceof MouseEvent && event.detail > 0;
      if (!isByPointer) tap();
    };
    const { signal } = following;
    button.addEventListener("pointerdown", follow, { signal });
    button.addEventListener("click", press, { signal });
    // A long press would open it.
    button.addEventListener("contextmenu", (event) => event.preventDefault(), { signal });
    return () => following.abort();
  }, []);

  return (
    <View
      {...view}
      ref={ref}
      accessibilityRole="button"
      accessibilityLabel={tapLabel}
      tabIndex={view["aria-hidden"] ? -1 : 0}
      style={[HELD, style]}
    />
  );
}

/** The browser would scroll the page or mark texts instead. */
const HELD = { cursor: "pointer", touchAction: "none", userSelect: "none" } as object;
