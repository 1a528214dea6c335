import type { CallScreen } from "./callScreenContract";

/** Node has none. */
export const callScreen: CallScreen | null = null;
