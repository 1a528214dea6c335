export interface SmallWindowSettings {
  /** Whether it opens when somebody leaves the app. */
  enabled: boolean;
  /** Its shape. Both are 0 where it doesn't matter. */
  width: number;
  height: number;
  muted: boolean;
  /** What its two buttons do, as the person reads it. */
  labels: { microphone: string; hangUp: string };
}

/** The window above other apps in which the system goes on showing this one. */
export interface SmallWindow {
  /** The system can't tell there why somebody leaves, and would open it for each question of its own as well. */
  opensAtEachLeave: boolean;
  prepare(settings: SmallWindowSettings): void;
  isOpen(): boolean;
  /** Closes it. The app stays in the background. */
  leave(): void;
  /**
   * When it opens or closes, and with `isUnseen` when nothing shows the app any longer: it was left without the window,
   * or the person closed that. Answers how to stop listening.
   */
  onChange(listener: (isUnseen: boolean) => void): () => void;
  /** Answers how to stop listening. */
  onAction(listener: (action: "microphone" | "hangUp") => void): () => void;
}
