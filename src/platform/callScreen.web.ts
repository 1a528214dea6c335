import type { CallScreen } from "./callScreenContract";

/** A browser has none. */
export const callScreen: CallScreen | null = null;
