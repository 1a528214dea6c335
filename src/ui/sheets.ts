/** Sheets that are closing and whose window is still there. */
let closing = 0;
let waiters: (() => void)[] = [];

/** Counts a sheet as closing until the answer is called; later calls of it do nothing. */
export function beginSheetExit(): () => void {
  closing++;
  let hasEnded = false;
  return () => {
    if (hasEnded) return;
    hasEnded = true;
    closing--;
    if (closing === 0) resumeWaiters();
  };
}

/** Wait for this before anything else comes on screen right after a sheet: a dialog, a picker, another screen. */
export async function whenSheetsSettled(): Promise<void> {
  // A sheet told to close just now counts itself only when it is drawn again. Outside of a tap, that can take until
  // after the next frame.
  await nextFrame();
  await nextFrame();
  if (closing > 0) await new Promise<void>((resume) => waiters.push(resume));
}

function resumeWaiters() {
  const resumed = waiters;
  waiters = [];
  for (const resume of resumed) resume();
}

function nextFrame() {
  return new Promise<void>((resolve) => requestAnimationFrame(() => resolve()));
}
