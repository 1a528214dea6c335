import type { ComponentRef, ReactNode, Ref, RefObject } from "react";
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
  /** Afterwards the system ends the app, unless the handler answers that it can go on. */
  onUncaughtError(handler: (error: unknown, isFatal: boolean) => { goesOn: boolean }): void;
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
  play(kind: "selection" | "light" | "medium" | "success" | "warning" | "error"): void;
}

/** Where the sound of a call comes from. Routes are "earpiece", "speaker", "headset" and "bluetooth". */
export interface CallOutputs {
  list(): Promise<string[]>;
  select(route: string): Promise<void>;
  /** The name of a connected Bluetooth device. Calls may not be allowed to use it. */
  bluetoothName(): string | null;
  /** The right to use it; null where none is needed. */
  bluetooth: Permission | null;
  /** After that right was given. */
  restart(): Promise<void>;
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
  /** Whether the person uses the window: it can be in sight without that. */
  isLooking(): boolean;
  /** Answers how to stop listening. */
  onLooking(listener: (isLooking: boolean) => void): () => void;
  /** The system takes the network from an app in the background, so it has to hang up by itself. */
  losesNetworkInBackground: boolean;
}

export interface Network {
  /**
   * Calls back when the network comes or goes, as far as the system notices. Android also tells when only signal or
   * speed have changed: then `isSame`. Answers how to stop listening.
   */
  onChange(listener: (isConnected: boolean, isSame?: boolean) => void): () => void;
}

export interface MobileData {
  /** Where it is false, nothing that depends on it may be offered. */
  isTold: boolean;
  /** Whether what is fetched now comes over it. Null until the system has said. */
  isUsed(): boolean | null;
  /** Answers how to stop listening. */
  onChange(listener: () => void): () => void;
}

/** On the device itself. */
export interface Translator {
  /** Into the language of that code. Failures have a code. */
  translate(text: string, to: string): Promise<{ text: unknown; from?: string }>;
}

/** The recognizer of the device itself: what people said must not leave it. */
export interface SpeechToText {
  canRecognize(): boolean;
  /** Asks for it if need be. */
  isAllowed(): Promise<boolean>;
  installedLocales(): Promise<string[]>;
  downloadModel(locale: string): Promise<unknown>;
  /** Makes what the recognizer takes of a recording: 16,000 samples a second of 16 bits, one channel. */
  toSpeechWav(address: string, durationMs: number): Promise<string>;
  /** Begins at once. Answers how to stop it. */
  recognize(wav: string, locale: string, events: SpeechEvents): () => void;
}

export interface SpeechEvents {
  /** What is not final yet comes again. */
  onResult(text: string, isFinal: boolean): void;
  onError(code: string, message?: string): void;
  onEnd(): void;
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
  /** A file of the app's own. Where there is no share sheet, it is saved. */
  file(address: string, about: { mime: string; title: string }): Promise<void>;
  /** In another app, for reading. False where none takes such a file. In the browser it is saved. */
  open(address: string, mime: string): Promise<boolean>;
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
  /** Where it is false, asking has no effect. */
  isOffered: boolean;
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

/** The phone's own, or the browser's. */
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

/** What the app looks like on the home screen. Null is its usual icon; the others are named in app.json. */
export interface AppIcon {
  isOffered: boolean;
  current(): string | null;
  /** The system may close the app for it. */
  change(name: string | null): Promise<void>;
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

/** Changes the text of the field in use as typing does, so that the browser can undo it. */
export type Retype = (field: ComponentRef<typeof TextInput> | null, text: string) => void;

/** Makes a stretch of a longer text a control. The press itself is the text's own `onPress`. */
export interface TextControls {
  link(address: string): TextProps;
  /** Covers some words until it is pressed; in the browser, keys do that too. */
  cover(label: string, onPress: () => void): TextProps;
}

export interface GradientProps extends ViewProps {
  colors: readonly [string, string, ...string[]];
}

/** Fills its parent with a picture so blurred that only its colours are left. */
export interface BlurredPictureProps {
  /** In the browser, no headers go along. */
  source: { uri: string; headers?: Record<string, string> };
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

/** The back button and its like, for a window that lies over the page. */
export interface CloseRequests {
  /** They come through the `onRequestClose` of a `Modal`. */
  reachModals: boolean;
  /** Calls back for those that do not. Answers how to end that. */
  follow(close: () => void): () => void;
}

/** Over all of the view that it stands in. */
export interface PictureProps {
  /** The same object for as long as it means the same. */
  source: { uri: string; headers?: Record<string, string> };
  /** What it belongs to. While that stays the same, a new picture takes the place of the old one unseen. */
  recyclingKey: string;
  /** Whether it fills the view, or stands in it whole. */
  fit?: "cover" | "contain";
  /** In points. Without it, the picture takes all of the view. */
  size?: { height: number; width: number; borderRadius?: number };
}

export interface VideoProps extends ViewProps {
  /** The same object for as long as it means the same. In the browser, no headers go along: see `PLAYERS_SEND_HEADERS`. */
  source: { uri: string; headers?: Record<string, string> };
  /** What is wanted of it. With controls, the person decides after the beginning. */
  isPlaying: boolean;
  /** Of the system, its full screen included. */
  hasControls?: boolean;
  loops?: boolean;
  /** To cover its area, or to be seen whole. */
  covers?: boolean;
  /** It can be shown. */
  onReady?: () => void;
  onPlaying?: (isPlaying: boolean) => void;
  /** Some ten times a second while it plays. In seconds; 0 where its length is not known. */
  onTime?: (time: number, length: number) => void;
  onEnd?: () => void;
  /** It can't be read or played. */
  onError?: () => void;
}

export interface DragAreaProps extends ViewProps {
  /** Where the finger came down in the view, in points. */
  onStart?: (x: number, y: number) => void;
  /** How far it is from there. */
  onMove: (dx: number, dy: number) => void;
  onEnd?: () => void;
  /** One step up or down, for those who can't drag: by a screen reader's gesture, or the plus and minus keys. */
  onStep?: (direction: 1 | -1) => void;
  /** One step to a side, by the arrow keys of a computer. */
  onNudge?: (x: number, y: number) => void;
}

export interface PageTurnerProps {
  /** Null at the first page. */
  onPrevious: (() => void) | null;
  /** Null at the last one. */
  onNext: (() => void) | null;
}

export interface RecordedVideo {
  uri: string;
  mime: string;
}

export interface VideoNoteCameraHandle {
  /** Ends when it is stopped or has lasted so long. Null when nothing came of it. */
  record(maxSeconds: number): Promise<RecordedVideo | null>;
  stop(): void;
}

export interface VideoNoteCameraProps extends ViewProps {
  ref: Ref<VideoNoteCameraHandle>;
  facing: "front" | "back";
  /** `canTurn` where there is another camera on the other side. */
  onReady: (canTurn: boolean) => void;
  /** It can't start. */
  onError: (message: string) => void;
}

/** What the person has to allow before something can be filmed: one prompt for each. */
export type FilmingPermissions = readonly {
  read(): Promise<{ granted: boolean; canAskAgain: boolean }>;
  request(): Promise<{ granted: boolean; canAskAgain: boolean }>;
}[];

export interface Permission {
  read(): Promise<{ granted: boolean }>;
  request(): Promise<{ granted: boolean }>;
}

/** What calls need of the device. */
export interface CallAccess {
  microphone: Permission;
  camera: Permission;
}
