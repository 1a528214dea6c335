import { nextTurn } from "../platform/nextTurn";

/** Half of what one frame may take on the screen. */
const LONGEST_MS = 8;

/** For long work on the script thread, which calls the answer often: now and then the screen gets its turn. */
export function takingTurns(): () => Promise<void> | undefined {
  let since = Date.now();
  return () => {
    if (Date.now() - since < LONGEST_MS) return;
    return new Promise<void>(nextTurn).then(() => {
      since = Date.now();
    });
  };
}
