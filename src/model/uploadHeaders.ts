/** An upload's body is the bare file; what else there is to say about it goes in these headers. */
export const UPLOAD_HEADERS = {
  purpose: "x-purpose",
  durationMs: "x-duration-ms",
  width: "x-width",
  height: "x-height",
  /** "1" keeps the file exactly as sent. */
  asIs: "x-as-is",
} as const;
