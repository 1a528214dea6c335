/** Unknown to the page's types so far, and to Safari. */
declare const scheduler:
  | { postTask(run: () => void, options: { priority: "background" }): Promise<void> }
  | undefined;

/** Goes on after what waits to be drawn or answered meanwhile. */
export function nextTurn(run: () => void) {
  // Browsers hold a timer that follows others back for 4 ms: over a long catch-up, that adds up to seconds.
  if (typeof scheduler === "undefined") setTimeout(run, 0);
  else void scheduler.postTask(run, { priority: "background" });
}
