/** Nothing is dropped or pasted into a chat on a phone. */
export function IncomingFiles() {
  return null;
}
