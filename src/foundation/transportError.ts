/** Why a request over the socket failed: the service's error code, or "closed" or "timeout". */
export class TransportError extends Error {
  override readonly name = "TransportError";

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

const PERMANENT_CODES: ReadonlySet<string> = new Set([
  "bad_request",
  "forbidden",
  "not_found",
  "conflict",
  "payload_too_large",
  "invalid_invite",
  "username_taken",
]);

/** True when trying again can never help. */
export function isPermanentError(code: string): boolean {
  return PERMANENT_CODES.has(code);
}
