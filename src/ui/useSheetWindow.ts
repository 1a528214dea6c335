import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { Easing, type SharedValue, useSharedValue, withSpring, withTiming } from "react-native-reanimated";
import { beginSheetExit, whenSheetsSettled } from "./sheets";
import { Springs } from "./theme";

/** A hidden window still exists, and what comes next must wait for it to go. */
type SheetWindow = "none" | "shown" | "hidden";

const CLOSE_MS = 220;
const UNMOUNT_DELAY_MS = 50;
const OPEN_SPRING = { damping: 26, stiffness: 200, mass: 0.8 };

interface SheetMotion {
  window: SheetWindow;
  /** 0 below the screen, 1 fully open. */
  shown: SharedValue<number>;
  /** How far the finger has pulled the panel down. */
  drag: SharedValue<number>;
  /** For the window to call once it can be seen. */
  rise(): void;
}

/** Follows `visible`: one sheet opens only when the window of the one before has gone. */
export function useSheetWindow(visible: boolean): SheetMotion {
  const [window, setWindow] = useState<SheetWindow>("none");
  const shown = useSharedValue(0);
  const drag = useSharedValue(0);

  const state = useRef({
    window: "none" as SheetWindow,
    visible: false,
    /** Changes when a waiting open was overtaken. */
    openToken: 0,
    endExit: null as (() => void) | null,
    closeTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    unmountTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  }).current;

  const change = (next: SheetWindow) => {
    state.window = next;
    setWindow(next);
  };
  const endExit = () => {
    state.endExit?.();
    state.endExit = null;
  };

  const open = async () => {
    clearTimeout(state.closeTimer);
    if (state.endExit && state.window === "shown") {
      endExit();
      shown.value = withSpring(1, OPEN_SPRING);
      drag.value = withSpring(0, Springs.snappy);
      return;
    }
    const token = ++state.openToken;
    await whenSheetsSettled();
    if (token !== state.openToken) return;
    drag.value = 0;
    shown.value = 0;
    change("shown");
  };

  const close = () => {
    state.openToken++;
    if (state.window !== "shown") return;
    state.endExit ??= beginSheetExit();
    shown.value = withTiming(0, { duration: CLOSE_MS, easing: Easing.in(Easing.cubic) });
    state.closeTimer = setTimeout(() => {
      change("hidden");
      state.unmountTimer = setTimeout(() => {
        change("none");
        endExit();
      }, UNMOUNT_DELAY_MS);
    }, CLOSE_MS);
  };

  useLayoutEffect(() => {
    if (visible === state.visible) return;
    state.visible = visible;
    if (visible) void open();
    else close();
  });

  useEffect(
    () => () => {
      clearTimeout(state.closeTimer);
      clearTimeout(state.unmountTimer);
      state.openToken++;
      state.endExit?.();
      state.endExit = null;
    },
    [state],
  );

  const rise = () => {
    if (state.visible) shown.value = withSpring(1, OPEN_SPRING);
  };

  return { window, shown, drag, rise };
}
