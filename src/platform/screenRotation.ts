import { lockAsync, OrientationLock, unlockAsync } from "expo-screen-orientation";

/** Phones that don't let the app decide refuse; nobody needs to know. */
export const screenRotation = {
  standUpright: () => void lockAsync(OrientationLock.PORTRAIT_UP).catch(() => {}),
  free: () => void unlockAsync().catch(() => {}),
};
