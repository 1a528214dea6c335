import type { ErrorHooks } from "./contracts";

/** The test runner reports these itself. */
export const errorHooks: ErrorHooks = { onUncaughtError: () => {}, onUnhandledRejection: () => {} };
