import type { SpeechToText } from "./contracts";

/**
 * Recognizers take plain WAV only, and nothing here makes that of a voice message yet. Until something does, texts of
 * voice messages are offered nowhere.
 */
export const speech: SpeechToText | null = null;
