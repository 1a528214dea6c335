/** Phones have one. */
export async function hasCamera(): Promise<boolean> {
  return true;
}
