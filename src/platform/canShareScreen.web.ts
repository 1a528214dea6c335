/** Whether a call can carry what this device shows. Browsers on phones can't. */
export const canShareScreen = "getDisplayMedia" in (navigator.mediaDevices ?? {});
