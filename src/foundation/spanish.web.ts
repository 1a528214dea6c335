/** English text to Spanish text. Empty until somebody reads Spanish: the other pages do without a large file. */
export const es: Record<string, string> = {};

let fetching: Promise<void> | undefined;

/** Where they can't come, English serves until they are asked for again. */
export function fetchSpanish(): Promise<void> | undefined {
  fetching ??= import("./spanish.json").then(
    ({ default: entries }) => void Object.assign(es, entries),
    () => {
      fetching = undefined;
    },
  );
  return fetching;
}
