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
  play(kind: "selection" | "light" | "medium" | "success"): void;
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
