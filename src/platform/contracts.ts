import type { ComponentRef, ReactNode, RefObject } from "react";
import type {
  ScrollViewProps,
  StyleProp,
  TextInput,
  TextInputProps,
  TextProps,
  ViewProps,
  ViewStyle,
} from "react-native";

/** What each facility promises, whatever it runs on. `x.ts` is the phone, `x.web.ts` the browser, `x.node.ts` tests. */

/** Texts kept by the system's own secret storage, readable in the background once the device was unlocked. */
export interface SecureStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
}

/** Small texts in the app's documents folder. A write replaces the file whole or not at all. */
export interface DocumentTexts {
  /** Null when there is no such file. */
  read(name: string): string | null;
  write(name: string, text: string): void;
  delete(name: string): void;
}

export interface Device {
  platform: "android" | "ios" | "web";
  systemVersion: string;
  /** What the maker calls it. */
  model: string | null;
  /** What its owner calls it. */
  name: string | null;
  /** In the order that the user prefers. */
  locales(): { language: string | null; tag: string }[];
}

export interface ErrorHooks {
  /** Handlers that were there before still run, after this one. */
  onUncaughtError(handler: (error: unknown, isFatal: boolean) => void): void;
  onUnhandledRejection(handler: (reason: unknown) => void): void;
}

/** What the build was told; see app.config. */
export interface BuildExtras {
  appEnv: string | null;
  pushProjectId: string | null;
  /** Where the page came from; a phone has no such place. */
  pageOrigin: string | null;
}

export interface NativeCrash {
  kind: "native" | "anr";
  message: string;
  stack?: string;
  /** Milliseconds since the epoch, or ISO text. */
  at: number | string;
}

export interface Haptics {
  /** Answers at once, and never fails: where there is no motor, nothing happens. */
  play(kind: "selection" | "light" | "medium" | "success" | "error"): void;
}

export interface ScreenReader {
  announce(text: string): void;
}

export interface Keyboard {
  /**
   * `covered` is how much of the window's foot lies under the keyboard, navigation area included; 0 when it is
   * down. `duration` is in ms, and 0 or less when the system names none. Answers how to stop listening.
   */
  onChange(listener: (change: { covered: number; duration: number }) => void): () => void;
}

/** Inside something that can be pressed: makes it take touches around its edges. It must not clip its content. */
export interface TouchMarginProps {
  size: number | { top?: number; bottom?: number; left?: number; right?: number };
}

export type AppPhase = "active" | "inactive" | "background";

export interface AppState {
  current(): AppPhase;
  /** Answers how to stop listening. */
  onChange(listener: (phase: AppPhase) => void): () => void;
  /** For a window that can be in sight without being used. Answers how to stop listening. */
  onLooking(listener: (isLooking: boolean) => void): () => void;
  /** The system takes the network from an app in the background, so it has to hang up by itself. */
  losesNetworkInBackground: boolean;
}

export interface Network {
  /** Calls back when the network is there again. Answers how to stop listening. */
  onConnected(listener: () => void): () => void;
}

export interface SocketEvents {
  onOpen(): void;
  onMessage(data: unknown): void;
  /** Always followed by `onClose`. */
  onError(error: unknown): void;
  onClose(): void;
}

export interface Sockets {
  /** Pages can't: they need an address that lets them in. */
  sendHeaders: boolean;
  /** Throws for an address that is none. */
  open(
    url: string,
    headers: Record<string, string>,
    events: SocketEvents,
  ): { send(text: string): void; close(): void };
}

/** Options and credentials are objects of the WebAuthn standard, as the service sends and takes them. */
export interface Passkeys {
  isSupported(): boolean;
  /** Null when nothing was chosen. Failures have a name, and maybe a code. */
  get(options: Record<string, unknown>): Promise<object | null>;
  create(options: Record<string, unknown>): Promise<object | null>;
}

export interface Sharing {
  /** Never fails. `isCopied` where there is no share sheet and the clipboard got the text instead. */
  text(message: string): Promise<{ isCopied: boolean }>;
}

/** Rows that scroll sideways have no bar to drag, and most mice only a wheel. Answers how to stop listening. */
export type ScrollSidewaysByWheel = (scroller: { getScrollableNode(): unknown }) => () => void;

export interface FittingTextProps extends TextProps {
  /** How small it may get before it is cut, as a share of its own size. */
  minimumFontScale?: number;
}

/** What its owner opens the device with: a fingerprint, a face, a code. */
export interface DeviceLock {
  /** Where it is false, nothing that needs the owner's word may be offered. */
  isOffered: boolean;
  isSetUp(): Promise<boolean>;
  /** False for whoever can't show to be the owner, or goes back. */
  authenticate(prompt: string, cancelLabel: string): Promise<boolean>;
}

/** Blank screenshots and recordings, and nothing to see among the recent apps. */
export interface ScreenCapture {
  /** The key names who asks; the screen is free again when each has allowed it. */
  prevent(key: string): Promise<void>;
  allow(key: string): Promise<void>;
}

/** Of the icons: light ones belong on a dark background. */
export type BarStyle = "light" | "dark";

export interface NavigationBar {
  setStyle(style: BarStyle): void;
}

/** New versions that replace the app's scripts without being installed. */
export interface AppUpdates {
  /** Other versions come as a file to install. */
  installsBuilds: boolean;
  isEnabled: boolean;
  isAvailable(): Promise<boolean>;
  /** Whether what came is new. */
  download(): Promise<boolean>;
  /** Restarts the app into it. */
  reload(): Promise<void>;
}

/** The phone's own; a page's way back belongs to the browser. */
export interface BackButton {
  /** It does only this, or nothing, until the function that this answers is called. */
  hold(onPress?: () => void): () => void;
}

/** What a long list has to do with keyboards. */
export interface ListKeyboard {
  /** For the list itself: how it gets along with the keyboard on the screen. */
  props: Pick<ScrollViewProps, "keyboardDismissMode" | "keyboardShouldPersistTaps" | "tabIndex">;
  /** The keys to its first and last row, while the view or something in it has the focus. Answers how to stop. */
  watchHomeEnd(view: unknown, keys: { onHome: () => void; onEnd: () => void }): () => void;
}

export interface InertViewProps extends ViewProps {
  /** Neither screen readers nor keys get into it. */
  isInert: boolean;
}

/** The app's own page in the system's settings, where its owner takes back a refused permission. */
export interface AppSettings {
  /** Null where no app can lead there. */
  open: (() => void) | null;
}

export interface ContextMenuAreaProps extends ViewProps {
  /** The person asks what can be done with the element. */
  onOpen: () => void;
}

export type WritingKey = "Enter" | "Escape" | "Tab" | "ArrowUp" | "ArrowDown";

export interface WritingFieldProps extends TextInputProps {
  ref: RefObject<ComponentRef<typeof TextInput> | null>;
  /** A key of a real keyboard, by itself. Answers whether it was taken, so that the field leaves it alone. */
  onKey: (key: WritingKey) => boolean;
}

/** Makes a stretch of a longer text a control. The press itself is the text's own `onPress`. */
export interface TextControls {
  link(address: string): TextProps;
  /** Covers some words until it is pressed; in the browser, keys do that too. */
  cover(label: string, onPress: () => void): TextProps;
}

export interface GradientProps extends ViewProps {
  colors: readonly [string, string];
}

export interface SwipeAreaProps {
  swipe: Swipe;
  /** One view. */
  children: ReactNode;
}

/** A finger's way to the side, in points and points per second. On phones the functions run apart: worklets. */
export interface Swipe {
  /** To either side: it begins after this way to the side, and never after that one up or down. */
  activeOffsetX: [number, number];
  failOffsetY: [number, number];
  onActivate: () => void;
  onUpdate: (event: { translationX: number }) => void;
  onDeactivate: (event: { velocityX: number }) => void;
}

export interface SwipeToReplyProps {
  onReply: () => void;
  align: "start" | "end";
  testID?: string;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export interface RowsEntryProps {
  /** Where people begin to read. */
  at?: "start" | "end";
}

export interface CloseRequests {
  /**
   * For a window that lies over the page: the back gesture of a phone's browser closes it, as it would in the app.
   * Answers how to end that.
   */
  follow(close: () => void): () => void;
}
