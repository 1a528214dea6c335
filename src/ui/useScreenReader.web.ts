/** Browsers don't tell. */
export function useScreenReader(): boolean {
  return false;
}
