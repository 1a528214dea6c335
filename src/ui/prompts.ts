/** Finished, well or not, once the prompt before is off the screen. It never holds a failure. */
let lastPrompt: Promise<unknown> = Promise.resolve();

/** For whatever the system asks the user: two of its dialogs at a time would hide each other. */
export function oneAtATime<Result>(task: () => Promise<Result> | Result): Promise<Result> {
  const result = lastPrompt.then(task);
  lastPrompt = result.catch(() => {});
  return result;
}

/** Asks for a permission only if it is missing, also when its turn comes: the prompt before may have granted it. */
export async function askIfNeeded<Response extends { granted: boolean }>(
  read: () => Promise<Response>,
  request: () => Promise<Response>,
): Promise<Response> {
  const known = await read();
  if (known.granted) return known;
  return oneAtATime(async () => {
    const current = await read();
    return current.granted ? current : request();
  });
}
