import entries from "./spanish.json";

/** English text to Spanish text. `node scripts/texts.ts --fill <wordings>` keeps the file complete and sorted. */
export const es: Record<string, string> = entries;

/** Nothing to wait for: the app brings its texts along. */
export function fetchSpanish(): Promise<void> | undefined {
  return undefined;
}
