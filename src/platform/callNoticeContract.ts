/** A notification that rings until somebody answers it, declines it, takes it away, or its time is over. */
export interface RingNotice {
  title: string;
  text: string;
  answer: string;
  decline: string;
  /** Comes back with the button that is pressed. */
  data: Record<string, string>;
  forMs: number;
}

export type RingButton = "answer" | "decline";

/** What the phone shows of calls outside of the app. `id` names one ring: another one under it takes its place. */
export interface CallNotices {
  /** Once while the app loads: the system may have started it for the button. "Answer" also opens the app. */
  onButton(listener: (button: RingButton, data: unknown) => Promise<void>): void;
  /** Answers whether it rings. */
  ring(id: string, notice: RingNotice): Promise<boolean>;
  /** Those that ring, also from an earlier run of the app. */
  ringing(): Promise<string[]>;
  stopRinging(id: string): Promise<void>;
  /**
   * Keeps the app running while it is left in a call. Again once the camera is in use: the system wants to know.
   * Answers whether it does, which it can't in the background.
   */
  startOngoing(texts: { title: string; text: string }): Promise<boolean>;
  stopOngoing(): Promise<void>;
}

export const RINGING_CHANNEL = "calls-ringing";
export const ONGOING_CHANNEL = "calls-ongoing";
