/** The signs that people, and the format bar, put around a text to give it a style. */
export const FORMAT_MARKERS = { bold: "*", italic: "_", strike: "~", code: "`", spoiler: "||" } as const;

export type FormatStyle = keyof typeof FORMAT_MARKERS;

/**
 * String keys keep the order they were written in, so formatsAround lists its styles in that order
 * too.
 */
export const FORMAT_STYLES = Object.keys(FORMAT_MARKERS) as FormatStyle[];

/** Positions count UTF-16 units, as text fields do. */
export interface TextSelection {
  /**
   * Either end may come first or lie outside the text; ordered puts that right before use.
   */
  start: number;
  end: number;
}

interface FormattedText {
  text: string;
  /** What to show as selected now. */
  selection: TextSelection;
}

const FENCE = "```";

/** Takes the style's markers away from the selection, or puts them around it. Null when there is nothing to do. */
export function toggleFormat(
  text: string,
  selection: TextSelection,
  style: FormatStyle,
): FormattedText | null {
  const range = ordered(text, selection);
  if (range.start === range.end) return null;
  // Taking away is tried first; its null means that the style isn't fully there, and only then are
  // markers added.
  return unformat(text, range, style) ?? format(text, range, style);
}

/** The styles whose markers stand right around the selection. */
export function formatsAround(text: string, selection: TextSelection): FormatStyle[] {
  const range = ordered(text, selection);
  if (range.start === range.end) return [];
  return FORMAT_STYLES.filter((style) => isEnclosed(text, range, FORMAT_MARKERS[style]));
}

function unformat(text: string, range: TextSelection, style: FormatStyle): FormattedText | null {
  const marker = FORMAT_MARKERS[style];
  // The fence comes first: it also starts and ends with a single backtick, so the other order
  // would take one of three and leave two on each side.
  if (style === "code") return unwrap(text, range, FENCE) ?? unwrap(text, range, marker);
  const selected = text.slice(range.start, range.end);
  if (!selected.includes("\n")) return unwrap(text, range, marker);

  const lines = selected.split("\n");
  const written = lines.filter((line) => line.trim());
  // Lines of blanks don't count, but one written line without markers is enough to give up here.
  // So "~one~\ntwo" gets a further pair on each line instead of losing one.
  if (written.length === 0 || !written.every((line) => isWrapped(line.trim(), marker))) return null;
  const plain = lines.map((line) => changeWords(line, (words) => words.slice(marker.length, -marker.length)));
  return replace(text, range, plain.join("\n"));
}

function unwrap(text: string, range: TextSelection, marker: string): FormattedText | null {
  const { start, end } = range;
  const selected = text.slice(start, end);
  if (isEnclosed(text, range, marker)) {
    // The range grows over the markers on both sides and only the selected text goes back in. In
    // "a *b* c" with b at 3 to 4, units 2 to 5 become "b", selected at 2 to 3.
    return replace(text, { start: start - marker.length, end: end + marker.length }, selected);
  }
  return isWrapped(selected, marker)
    ? replace(text, range, selected.slice(marker.length, -marker.length))
    : null;
}

function format(text: string, range: TextSelection, style: FormatStyle): FormattedText | null {
  // Blanks go first, then the ends grow to whole words: " hi " shrinks to "hi", and "wor" in
  // "world" grows to all of it. A selection of blanks alone shrinks to nothing and gives null.
  const words = wholeWords(text, withoutBlanks(text, range));
  if (words.start === words.end) return null;
  const selected = text.slice(words.start, words.end);
  const marker = FORMAT_MARKERS[style];
  if (!selected.includes("\n")) {
    const { text: changed, selection } = replace(text, words, marker + selected + marker);
    // The selection stays inside the markers, so that the next toggle finds them right around it
    // and takes them away.
    const inside = { start: selection.start + marker.length, end: selection.end - marker.length };
    return { text: changed, selection: inside };
  }
  // One fence holds all the lines, unlike the other styles, which get a pair of markers on each
  // line.
  if (style === "code") return replace(text, words, FENCE + selected + FENCE);
  const lines = selected.split("\n").map((line) => changeWords(line, (words) => marker + words + marker));
  return replace(text, words, lines.join("\n"));
}

/**
 * The new selection covers all that was inserted, markers included; format narrows it for a single
 * line.
 */
function replace(text: string, { start, end }: TextSelection, inserted: string): FormattedText {
  return {
    text: text.slice(0, start) + inserted + text.slice(end),
    selection: { start, end: start + inserted.length },
  };
}

function isEnclosed(text: string, { start, end }: TextSelection, marker: string): boolean {
  return text.slice(0, start).endsWith(marker) && text.startsWith(marker, end);
}

function isWrapped(words: string, marker: string): boolean {
  // Longer than two markers, so that something stands between them: "||||" is no empty spoiler but
  // a text to put markers around.
  return words.length > 2 * marker.length && words.startsWith(marker) && words.endsWith(marker);
}

/** The blanks around them stay, and so does a line without any. */
function changeWords(line: string, change: (words: string) => string): string {
  const words = line.trim();
  // A function gives the replacement, because in a plain string signs such as "$&" would have a
  // meaning of their own.
  return words ? line.replace(words, () => change(words)) : line;
}

function ordered(text: string, { start, end }: TextSelection): TextSelection {
  // Clamped first, then sorted: 9 and 2 in a text of five units become 2 and 5.
  const [first, last] = [start, end]
    .map((at) => Math.min(Math.max(at, 0), text.length))
    .sort((a, b) => a - b);
  return { start: first, end: last };
}

function withoutBlanks(text: string, range: TextSelection): TextSelection {
  let { start, end } = range;
  // Both loops stop where the ends meet, so blanks alone leave an empty range.
  while (start < end && !text[start].trim()) start++;
  while (end > start && !text[end - 1].trim()) end--;
  return { start, end };
}

/** A marker inside a word would be a letter like the others. */
function wholeWords(text: string, range: TextSelection): TextSelection {
  let { start, end } = range;
  if (start === end) return range;
  // A place is within a word when both its neighbours are letters or digits. Beyond the text
  // charAt gives an empty string, which is neither, so the loops stop at both ends.
  const isWithinWord = (at: number) => isWordUnit(text.charAt(at - 1)) && isWordUnit(text.charAt(at));
  while (isWithinWord(start)) start--;
  while (isWithinWord(end)) end++;
  return { start, end };
}

function isWordUnit(unit: string): boolean {
  return /[\p{L}\p{N}]/u.test(unit);
}
