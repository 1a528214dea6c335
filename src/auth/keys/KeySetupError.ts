export type KeySetupFailure = "signed-out" | "invalid-phrase" | "no-backup" | "wrong-phrase";

/** A failure of key set-up, restore or hand-off. The message is English and made for people. */
export class KeySetupError extends Error {
  override readonly name = "KeySetupError";

  constructor(
    readonly code: KeySetupFailure,
    message: string,
  ) {
    super(message);
  }
}
