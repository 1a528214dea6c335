import { loadSession } from "../../calls/session/loadSession";
import { lazyAhead } from "../../foundation/lazyAhead";

/** Works with the media room, and is large like everything that does. */
export const [InCall, loadInCall] = lazyAhead(async () => {
  await loadSession();
  return import("./InCall");
});
