import "../platform/windowFocus";
import {
  type ComponentProps,
  type ComponentType,
  createContext,
  type ReactNode,
  use,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { create } from "zustand";
import { backButton } from "../platform/backButton";
import { closeRequests } from "../platform/closeRequests";
import { InertView } from "../platform/InertView";
import { InOwnWindow } from "./frontWindow";
import { ToastPill } from "./ToastPill";
import { useTheme } from "./theme";

/**
 * What can lie over the whole app, lowest first. Of those that stand at the same time the highest is seen, and
 * nothing gets past it to what is lower: no back button, no screen reader, no Tab key.
 *
 * Sheets and questions are windows of their own above the app's. Layers with `inWindows` are drawn in each of them
 * again (`setWindowLayers`); when one without it comes, the open windows close.
 */
const LAYERS = {
  keys: { height: 85, inWindows: false },
  lock: { height: 90, inWindows: true },
  update: { height: 95, inWindows: true },
  /** A window that opens while it rings lies above it: whoever answers may be asked something. */
  call: { height: 100, inWindows: true },
};
type LayerName = keyof typeof LAYERS;

/** In a window that came while it rang, the call covers nothing. */
const IsAboveCall = createContext(false);

const useLayers = create<{ standing: LayerName[] }>()(() => ({ standing: [] }));

interface LayerProps extends Pick<ComponentProps<typeof Animated.View>, "entering" | "exiting"> {
  name: LayerName;
  /** What it is, for screen readers. */
  label: string;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function Layer({ name, label, style, children, ...motion }: LayerProps) {
  const theme = useTheme();
  const { height } = LAYERS[name];
  const isAboveCall = use(IsAboveCall);
  const isHigher = (other: LayerName) => LAYERS[other].height > height && !(isAboveCall && other === "call");
  const isCovered = useLayers(({ standing }) => standing.some(isHigher));
  useLayer(name);

  return (
    <Animated.View
      entering={FadeIn.duration(160)}
      exiting={FadeOut.duration(220)}
      {...motion}
      role="dialog"
      aria-modal
      aria-label={label}
      style={[
        StyleSheet.absoluteFill,
        { backgroundColor: theme.background, elevation: height, zIndex: height },
      ]}
    >
      <InertView isInert={isCovered} style={[styles.fill, style]}>
        {children}
      </InertView>
    </Animated.View>
  );
}

function useLayer(name: LayerName) {
  useLayoutEffect(() => {
    useLayers.setState(({ standing }) => ({ standing: [...standing, name] }));
    const release = backButton.hold();
    return () => {
      release();
      useLayers.setState(({ standing }) => ({ standing: withoutOne(standing, name) }));
    };
  }, [name]);
}

/** Around the screens. */
export function BehindLayers({ children }: { children: ReactNode }) {
  const isCovered = useAreScreensHidden();
  return (
    <InertView isInert={isCovered} style={styles.fill}>
      {children}
    </InertView>
  );
}

/** Whether they can't be seen for a layer. */
export function useAreScreensHidden(): boolean {
  return useLayers(({ standing }) => standing.length > 0);
}

let WindowLayers: ComponentType<{ isAboveCall: boolean }> | null = null;

/** Draws the layers that belong into every window. */
export function setWindowLayers(layers: NonNullable<typeof WindowLayers>) {
  WindowLayers = layers;
}

/** Around everything in a `Modal`. */
export function WindowBehindLayers({ children }: { children: ReactNode }) {
  const rings = useLayers(({ standing }) => standing.includes("call"));
  const [isAboveCall, setAboveCall] = useState(rings);
  if (isAboveCall && !rings) setAboveCall(false); // the next call covers it
  const isCovered = useLayers(({ standing }) => covers(standing, isAboveCall));
  const isClosing = !useIsWindowOpen();
  return (
    <InOwnWindow>
      <InertView isInert={isCovered} style={styles.fill}>
        {children}
      </InertView>
      {!isClosing && <ToastPill />}
      <IsAboveCall value={isAboveCall}>
        {WindowLayers && <WindowLayers isAboveCall={isAboveCall} />}
      </IsAboveCall>
    </InOwnWindow>
  );
}

/**
 * What closes a window besides its own buttons: the back action, unless a layer covers it, and a layer that the window
 * would hide. Answers what the `Modal` needs for it.
 */
export function useWindowClosing(isOpen: boolean, close: () => void) {
  const isAboveCall = useRef(false);
  const onRequestClose = () => {
    if (!covers(useLayers.getState().standing, isAboveCall.current)) close();
  };
  const goBack = useEffectEvent(onRequestClose);
  const makeWay = useEffectEvent(close);
  useEffect(() => {
    if (!isOpen) return;
    isAboveCall.current = useLayers.getState().standing.includes("call");
    const giveWay = () => makeWay();
    useWindows.setState(({ open }) => ({ open: [...open, giveWay] }));
    const stopFollowing = closeRequests.follow(() => goBack());
    const unsubscribe = useLayers.subscribe(({ standing }, before) => {
      if (standing.some((name) => !isInWindows(name) && !before.standing.includes(name))) makeWay();
    });
    return () => {
      useWindows.setState(({ open }) => ({ open: open.filter((other) => other !== giveWay) }));
      stopFollowing();
      unsubscribe();
    };
  }, [isOpen]);
  return closeRequests.reachModals ? { onRequestClose } : {};
}

/** How to close each that is open. */
const useWindows = create<{ open: (() => void)[] }>()(() => ({ open: [] }));

/** Before a page that must be seen at once, whatever is open above the others. */
export function closeWindows() {
  for (const close of useWindows.getState().open) close();
}

/** Whether a sheet or a question lies over the screens. */
export function useIsWindowOpen(): boolean {
  return useWindows(({ open }) => open.length > 0);
}

function covers(standing: LayerName[], isAboveCall: boolean) {
  return standing.some((name) => isInWindows(name) && !(isAboveCall && name === "call"));
}

function isInWindows(name: LayerName) {
  return LAYERS[name].inWindows;
}

function withoutOne(names: LayerName[], name: LayerName) {
  const index = names.indexOf(name);
  return names.filter((_, other) => other !== index);
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
