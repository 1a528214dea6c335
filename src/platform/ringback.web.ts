import { loopedSound } from "./loopedSound.web";

/** What the caller hears while it rings. */
export const ringback = loopedSound(() => require("../../assets/sounds/ringback.wav"));
