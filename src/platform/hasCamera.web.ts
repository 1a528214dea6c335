/** Some computers have none. Where the browser can't tell, it is left to the camera itself. */
export async function hasCamera(): Promise<boolean> {
  const { mediaDevices } = navigator;
  if (!mediaDevices) return false; // the page did not come over a safe connection
  const devices = await mediaDevices.enumerateDevices().catch(() => null);
  return devices?.some(({ kind }) => kind === "videoinput") ?? true;
}

/** On a phone, choosing a file may begin with its camera. A computer would only show its folders. */
export const OPENS_CAMERA = "capture" in HTMLInputElement.prototype;
