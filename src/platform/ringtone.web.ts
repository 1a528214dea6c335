import { loopedSound } from "./loopedSound.web";

/** What the person hears who is called. */
export const ringtone = loopedSound(() => require("../../assets/sounds/ringtone.wav"));
