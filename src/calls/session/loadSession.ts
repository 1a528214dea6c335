import { lazyAhead } from "../../foundation/lazyAhead";

/** The libraries for calls are large: they load with the first one, or while it rings. */
export const [Session, loadSession] = lazyAhead(async () => {
  const { installMediaGlobals } = await import("../../platform/mediaGlobals");
  installMediaGlobals(); // before any code of the media room
  return import("./Session");
});
