interface Arming {
  /** The phone has such a window. */
  android: boolean;
  connected: boolean;
  isVideo: boolean;
  /** There is something to see. */
  hasVideo: boolean;
  appActive: boolean;
  /** The system opens it whenever the app is left, for whatever reason. */
  everyLeave: boolean;
  onCallScreen: boolean;
}

/** Whether the call goes on in a small window when somebody leaves the app now. */
export function pipArmed(state: Arming): boolean {
  const { android, connected, isVideo, hasVideo, appActive, everyLeave, onCallScreen } = state;
  return android && connected && isVideo && hasVideo && appActive && (!everyLeave || onCallScreen);
}

export interface Size {
  width: number;
  height: number;
}

/** Android refuses windows that are narrower or wider. */
const NARROWEST = 419;
const WIDEST = 2390;

/** The shape of the small window. Faces stand upright, whatever the camera says. */
export function pipAspect(picture: Size | null | undefined): Size {
  if (!picture?.width || !picture.height) return { width: 9, height: 16 };
  const width = Math.round((picture.width / picture.height) * 1000);
  return { width: Math.min(WIDEST, Math.max(NARROWEST, width)), height: 1000 };
}
