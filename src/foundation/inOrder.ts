/**
 * A queue of its own: each piece of work begins when the one before has ended, well or badly. What waits here must
 * end some day, so nothing in it may wait for the network without a time limit.
 */
export function inOrder() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}
