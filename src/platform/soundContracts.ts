import type { ViewProps } from "react-native";

interface PermissionAnswer {
  granted: boolean;
}

export interface Microphone {
  /** What the person has allowed, and asking for it. */
  read(): Promise<PermissionAnswer>;
  request(): Promise<PermissionAnswer>;
  /** Null where it turns out now that the person doesn't allow it. */
  record(): Promise<Recording | null>;
}

/** The microphone is on until it is stopped. */
export interface Recording {
  /**
   * The length leaves out what the system held back. The level is that of this moment, in dB. It is over by itself once
   * the microphone is gone.
   */
  status(): { durationMs: number; level: number | undefined; isOver?: boolean };
  /** Answers the address of the file, or fails and leaves none. */
  stop(): Promise<string>;
}

export interface SoundSource {
  uri: string;
  /** In the browser they don't go along. */
  headers?: Record<string, string>;
}

export interface SoundState {
  isPlaying: boolean;
  /** In seconds. */
  time: number;
  /** In seconds; 0 while it is not known. */
  length: number;
}

/** At the end it stops, and is at the beginning again. */
export interface SoundPlayer {
  play(speed: number): void;
  pause(): void;
  seek(seconds: number): void;
  setSpeed(speed: number): void;
  /** It can't be used afterwards. */
  release(): void;
}

export type CreateSoundPlayer = (
  source: SoundSource,
  options: {
    /** Between two reports of where it is. */
    intervalMs: number;
    onChange: (state: SoundState) => void;
  },
) => SoundPlayer;

export const LONGEST_TAP_MS = 400;

/** Does something for as long as a finger holds it. Whoever can't hold taps instead. */
export interface HoldButtonProps extends ViewProps {
  /** What it is called for those who hold it. */
  holdLabel: string;
  holdHint: string;
  /** And for those who tap. */
  tapLabel: string;
  onHold: () => void;
  /** How far the finger is from where it came down. */
  onSlide: (dx: number, dy: number) => void;
  /** It was lifted, or taken away. */
  onRelease: () => void;
  /** By a screen reader or a key. */
  onTap: () => void;
  /** In place of `onRelease`: by a finger or a mouse that held it no longer than a tap. */
  onClick: () => void;
}
