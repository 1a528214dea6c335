/** Goes on after what waits to be drawn or answered meanwhile. */
export function nextTurn(run: () => void) {
  setTimeout(run, 0);
}
