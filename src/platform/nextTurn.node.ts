export function nextTurn(run: () => void) {
  setImmediate(run);
}
