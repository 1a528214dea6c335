import type { SpeechToText } from "./contracts";

export const speech: SpeechToText | null = null;
