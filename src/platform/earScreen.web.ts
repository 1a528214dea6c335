/** Nobody holds a page to the ear. */
export function darkenAtEar(): () => void {
  return () => {};
}
