/*
 * Hands uncaught errors and unhandled rejections to the app's handlers, through React Native's
 * global error handler and the Hermes engine's rejection tracker.
 */
import type { ErrorHooks } from "./contracts";

interface RejectionTracker {
  enablePromiseRejectionTracker?(options: {
    allRejections: boolean;
    onUnhandled(id: number, reason: unknown): void;
    onHandled(id: number): void;
  }): void;
}

export const errorHooks: ErrorHooks = {
  onUncaughtError(handler) {
    const previous = ErrorUtils.getGlobalHandler();
    ErrorUtils.setGlobalHandler((error, isFatal) => {
      // The handler set before still gets the error, unless the app's own answers with `goesOn`.
      if (!handler(error, isFatal ?? false).goesOn) previous(error, isFatal);
    });
  },
  onUnhandledRejection(handler) {
    // Without this engine or its tracker, nothing is hooked and nothing fails.
    const engine = HermesInternal as RejectionTracker | null;
    engine?.enablePromiseRejectionTracker?.({
      allRejections: true,
      onUnhandled: (_id, reason) => {
        // This takes the place of React Native's own tracker, which tells the developer.
        if (__DEV__) console.warn("Unhandled rejection", reason);
        handler(reason);
      },
      onHandled: () => {},
    });
  },
};
