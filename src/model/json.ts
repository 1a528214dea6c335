/** Android's script engine reads no JSON beyond some 500 levels. Nothing of ours has more than a few. */
const MAX_LEVELS = 100;
const SIGNS = /"[^"\\]*(?:\\.[^"\\]*)*"|[[\]{}]/gs;

/**
 * JSON that holds what anybody wrote, as a page of messages does. What is nested too deeply is left out: one such
 * message would keep the phone from reading all the others. Throws where it is no JSON.
 */
export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return JSON.parse(withoutDepths(text));
  }
}

function withoutDepths(text: string): string {
  let levels = 0;
  let kept = "";
  let keptTo = 0;
  for (const { 0: sign, index } of text.matchAll(SIGNS)) {
    if (sign === "[" || sign === "{") {
      if (++levels === MAX_LEVELS) kept += `${text.slice(keptTo, index)}null`;
    } else if (sign === "]" || sign === "}") {
      if (levels-- === MAX_LEVELS) keptTo = index + 1;
    }
  }
  return kept + text.slice(keptTo);
}

export function isJsonObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function isFilledText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}
