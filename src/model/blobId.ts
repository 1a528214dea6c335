/**
 * Blob ids become file names and parts of addresses, and some come from other people: one like "../x"
 * must never get that far.
 */
export function isSafeBlobId(value: unknown): value is string {
  return typeof value === "string" && /^[A-Za-z0-9_-]{1,64}$/.test(value);
}
