import type { CallOutputs } from "./contracts";

/** Browsers follow the computer's own choice. */
export const callOutputs: CallOutputs | null = null;
