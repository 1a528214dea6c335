import { vi } from "vitest";

/** From here on JSON is read as on Android, whose script engine gives up beyond so many levels. */
export function readJsonAsPhonesDo() {
  const { parse } = JSON;
  return vi.spyOn(JSON, "parse").mockImplementation((text, reviver) => {
    let levels = 0;
    for (const [sign] of text.replace(/"(?:[^"\\]|\\.)*"/g, "").matchAll(/[[\]{}]/g)) {
      levels += sign === "[" || sign === "{" ? 1 : -1;
      if (levels > 512) throw new SyntaxError("Too many nested values");
    }
    return parse(text, reviver);
  });
}

/** As the text of a member. */
export function nested(levels: number): string {
  return "[".repeat(levels) + "]".repeat(levels);
}
