type KeySetupFailure =
  | "signed-out"
  | "invalid-phrase"
  | "no-backup"
  | "wrong-phrase"
  /** Another device has set up the account's keys meanwhile. */
  | "overtaken";

/** A failure of key set-up, restore or hand-off. The message is English and made for people. */
export class KeySetupError extends Error {
  override readonly name = "KeySetupError";

  constructor(
    readonly code: KeySetupFailure,
    message: string,
    /** A phrase of this account, from before its keys were replaced. */
    readonly isOldPhrase = false,
  ) {
    super(message);
  }
}
