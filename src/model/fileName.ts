/**
 * A file's name as it can stand in a line: without breaks, and without the signs that turn around the letters after
 * them. With one of those, "photo gpj.exe" reads "photo exe.jpg".
 */
export function oneLine(name: string): string {
  return name.replace(BREAKS, " ").replace(DIRECTIONS, "").trim();
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
const BREAKS = /[\u0000-\u001f\u007f-\u009f\u2028\u2029]+/g;
const DIRECTIONS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
