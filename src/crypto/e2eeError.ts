/** A chat is sealed and this device can't seal for it now. People see the message. */
export class E2eeError extends Error {
  override readonly name = "E2eeError";

  constructor(
    readonly code: "stale-keys" | "no-keys",
    message: string,
  ) {
    super(message);
  }
}
