/** The phone's own screen for calls. Each call there has the id of one ring. */
export interface CallScreenEvents {
  onAnswer(ringId: string): void;
  onEnd(ringId: string): void;
  /** `error` when the phone could not show it, or had it already. */
  onDisplayed(ringId: string, error: "exists" | "failed" | null): void;
  onMuted(ringId: string, isMuted: boolean): void;
}

export type EndReason = "remote" | "unanswered" | "answeredElsewhere" | "declinedElsewhere" | "failed";

export interface CallScreen {
  /** Many tablets have no part for calls, and Android ends an app that registers for them there. */
  exists(): Promise<boolean>;
  /** Whether the app may use it, without asking anybody. */
  isReady(): Promise<boolean>;
  /** Asks the person for what it needs. Answers whether that was granted. */
  askPermissions(): Promise<boolean>;
  /** Makes the app known there, which then tells what the person does. Ends what an earlier run has left. */
  register(events: CallScreenEvents): void;
  /** The phone's settings, where the person lets the app use it. */
  openSettings(): void;
  showIncoming(ringId: string, handle: string, caller: string, hasVideo: boolean): void;
  answer(ringId: string): void;
  setActive(ringId: string): void;
  /** Who was muted there is so for the whole phone. */
  unmute(): void;
  /** Hung up or declined here. */
  end(ringId: string): void;
  reportEnd(ringId: string, reason: EndReason): void;
  bringToFront(): void;
}
