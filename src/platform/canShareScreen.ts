/** Whether a call can carry what this device shows. */
export const canShareScreen = true;
