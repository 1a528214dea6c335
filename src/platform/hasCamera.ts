/** Phones have one. */
export async function hasCamera(): Promise<boolean> {
  return true;
}

/** Whether the device has an app of its own that takes pictures for others. */
export const OPENS_CAMERA = true;
