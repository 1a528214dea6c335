import type { ErrorHooks } from "./contracts";

export const errorHooks: ErrorHooks = {
  onUncaughtError(handler) {
    // A page lives on after an uncaught error. Without an error object it is another site's script or a browser notice.
    window.addEventListener("error", (event) => {
      if (event.error) handler(event.error, false);
    });
  },
  onUnhandledRejection(handler) {
    window.addEventListener("unhandledrejection", (event) => handler(event.reason));
  },
};
