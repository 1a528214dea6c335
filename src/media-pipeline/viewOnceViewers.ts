// Message ids, for as long as the app runs.
const claimed = new Set<string>();
const showing = new Set<string>();

/** One viewer a message: false when another one has it open. */
export function claimViewer(messageId: string): boolean {
  if (claimed.has(messageId)) return false;
  claimed.add(messageId);
  return true;
}

export function releaseViewer(messageId: string) {
  claimed.delete(messageId);
}

export function isClaimed(messageId: string): boolean {
  return claimed.has(messageId);
}

/** While its media is on screen, a message is not cleared. */
export function startShowing(messageId: string) {
  showing.add(messageId);
}

export function stopShowing(messageId: string) {
  showing.delete(messageId);
}

export function isShowing(messageId: string): boolean {
  return showing.has(messageId);
}
