import type { SpeechToText } from "./contracts";

/** Browsers would send what was said to a server. */
export const speech: SpeechToText | null = null;
