import { occurrenceFinder } from "./occurrences";

// Texts travel as typed, with their markers, and every phone reads them by the same rules. They come from other
// people: each search here is bounded by the part it is for, so that no text, however built, takes long.

/** Positions count UTF-16 units; `end` is the first one after the range. */
export interface TextRange {
  start: number;
  end: number;
}

interface TextStyles {
  bold?: true;
  italic?: true;
  strike?: true;
  code?: true;
  /** Which spoiler of the text this belongs to, from 0: a tap uncovers all its runs. */
  spoiler?: number;
}

export interface FormattedRun extends TextRange, TextStyles {}

export interface FormattedBlock {
  type: "text" | "quote" | "bullet" | "numbered" | "code";
  /** The list mark as typed, with its blank. */
  prefix?: string;
  runs: FormattedRun[];
}

/** No marker opens or closes inside a locked range. */
export function parseFormatting(text: string, locked: TextRange[] = linkRanges(text)): FormattedBlock[] {
  return new FormattingReader(text, locked).read();
}

/** The text as people read it, for previews and search. `literals` are texts to leave as they are. */
export function stripFormatting(text: string, literals: string[] = []): string {
  if (!/[*_~`|]|(?:^|\n)> /.test(text)) return text;
  const literalRanges = literals.flatMap((literal) =>
    occurrenceFinder(literal)(text).map((start) => ({ start, end: start + literal.length })),
  );
  let spoilersShown = 0;
  const plainRun = (run: FormattedRun) => {
    if (run.spoiler === undefined) return text.slice(run.start, run.end);
    if (run.spoiler < spoilersShown) return "";
    spoilersShown = run.spoiler + 1;
    return "(spoiler)";
  };
  return parseFormatting(text, [...linkRanges(text), ...literalRanges])
    .map(({ prefix = "", runs }) => prefix + runs.map(plainRun).join(""))
    .join("\n");
}

/** Where a web address begins and what may follow; the end of a sentence still has to be cut off. */
export const WEB_ADDRESS = /(https?:\/\/|www\.)[^\s<>"']+/gi;

/** The links in which markers are ordinary characters. */
export function linkRanges(text: string): TextRange[] {
  return Array.from(text.matchAll(WEB_ADDRESS), ({ 0: match, index }) => ({
    start: index,
    end: index + withoutTrailing(match, ".,!?;:'\"’”)]*_~`|").length,
  }));
}

/** For a link inside formatting: the markers behind it are not part of the address. */
export function linkWithoutMarkers(link: string): string {
  return withoutTrailing(link, MARKER_UNITS);
}

/** A regular expression would try again from each of the units it cannot cut. */
export function withoutTrailing(text: string, units: string): string {
  let end = text.length;
  while (end > 0 && units.includes(text[end - 1])) end -= 1;
  return text.slice(0, end);
}

const MARKER_UNITS = "*_~`|";

interface Marker {
  text: string;
  style: keyof TextStyles;
}

const FENCE: Marker = { text: "```", style: "code" };

/** In the order in which they are tried. */
const MARKERS: Marker[] = [
  FENCE,
  { text: "||", style: "spoiler" },
  { text: "`", style: "code" },
  { text: "*", style: "bold" },
  { text: "_", style: "italic" },
  { text: "~", style: "strike" },
];

const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;
const BLANK = /\s/;
const LIST_MARK = /^(?:[-*]|\d{1,3}\.) (?=\S)/;

class FormattingReader {
  private readonly blocks: FormattedBlock[] = [];
  private readonly isLocked: (at: number) => boolean;
  private spoilers = 0;

  constructor(
    private readonly text: string,
    locked: TextRange[],
  ) {
    this.isLocked = lockTest(text.length, locked);
  }

  read(): FormattedBlock[] {
    let from = 0;
    for (const { opensAt, closesAt } of this.codeBlocks()) {
      this.readLines(from, opensAt, true);
      this.blocks.push({ type: "code", runs: [this.codeRun(opensAt + FENCE.text.length, closesAt)] });
      from = closesAt + FENCE.text.length;
    }
    this.readLines(from, this.text.length, false);
    return this.blocks;
  }

  /** Pairs of fences with a line feed between them; on one line they make a code run. */
  private codeBlocks() {
    const found: { opensAt: number; closesAt: number }[] = [];
    let opensAt = this.text.indexOf(FENCE.text);
    while (opensAt >= 0) {
      let searchFrom = opensAt + 1;
      if (this.opens(FENCE, opensAt)) {
        const closesAt = this.closing(FENCE, opensAt + FENCE.text.length, this.text.length);
        if (closesAt === null) break;
        if (this.text.slice(opensAt, closesAt).includes("\n")) found.push({ opensAt, closesAt });
        searchFrom = closesAt + FENCE.text.length;
      }
      opensAt = this.text.indexOf(FENCE.text, searchFrom);
    }
    return found;
  }

  private codeRun(start: number, end: number): FormattedRun {
    return {
      start: this.text[start] === "\n" ? start + 1 : start,
      end: this.text[end - 1] === "\n" ? end - 1 : end,
      code: true,
    };
  }

  /** Reads the text between two code blocks; the fences' own lines count only when they hold more. */
  private readLines(from: number, to: number, isBeforeFence: boolean) {
    const isAfterFence = this.blocks.length > 0;
    let start = from;
    while (start <= to) {
      const lineFeed = this.text.indexOf("\n", start);
      const end = lineFeed < 0 || lineFeed > to ? to : lineFeed;
      const isRestOfFence = isAfterFence && start === from;
      const isFenceOnly = start === end && (isRestOfFence || (isBeforeFence && end === to));
      if (!isFenceOnly) this.readLine(start, end, isRestOfFence);
      start = end + 1;
    }
  }

  private readLine(start: number, end: number, isPlain: boolean) {
    const line = this.text.slice(start, end);
    const listMark = isPlain ? undefined : LIST_MARK.exec(line)?.[0];
    if (listMark) {
      const type = /^\d/.test(listMark) ? "numbered" : "bullet";
      this.readInline(start + listMark.length, end, {}, this.addBlock({ type, prefix: listMark, runs: [] }));
      return;
    }
    const isQuote = !isPlain && /^> \S/.test(line);
    const type = isQuote ? "quote" : "text";
    const previous = this.blocks.at(-1);
    const joins = previous?.type === type;
    const runs = joins ? previous.runs : this.addBlock({ type, runs: [] });
    if (joins) runs.push({ start: start - 1, end: start });
    this.readInline(isQuote ? start + 2 : start, end, {}, runs);
  }

  private addBlock(block: FormattedBlock): FormattedRun[] {
    this.blocks.push(block);
    return block.runs;
  }

  private readInline(from: number, limit: number, styles: TextStyles, runs: FormattedRun[]) {
    // A marker that finds no end from here finds none from further on either.
    const unclosed = new Set<Marker>();
    const emit = (start: number, end: number, runStyles: TextStyles) => {
      if (start < end) runs.push({ start, end, ...runStyles });
    };
    let plainFrom = from;
    let at = from;
    while (at < limit) {
      const span = this.spanAt(at, limit, unclosed);
      if (!span) {
        at += 1;
        continue;
      }
      emit(plainFrom, at, styles);
      const { marker, closesAt } = span;
      const contentFrom = at + marker.text.length;
      const inner = { ...styles, [marker.style]: marker.style === "spoiler" ? this.spoilers++ : true };
      if (marker.style === "code") emit(contentFrom, closesAt, inner);
      else this.readInline(contentFrom, closesAt, inner, runs);
      at = closesAt + marker.text.length;
      plainFrom = at;
    }
    emit(plainFrom, limit, styles);
  }

  private spanAt(at: number, limit: number, unclosed: Set<Marker>) {
    if (!MARKER_UNITS.includes(this.text[at])) return null;
    for (const marker of MARKERS) {
      if (unclosed.has(marker) || !this.opens(marker, at)) continue;
      const closesAt = this.closing(marker, at + marker.text.length, limit);
      if (closesAt !== null) return { marker, closesAt };
      unclosed.add(marker);
    }
    return null;
  }

  private opens(marker: Marker, at: number): boolean {
    if (!this.isMarker(marker, at)) return false;
    const before = this.text.charAt(at - 1);
    const after = this.text.charAt(at + marker.text.length);
    if (before === marker.text[0] || isLetterOrNumber(before)) return false;
    if (after === "" || after === marker.text[0]) return false;
    return marker === FENCE || !isBlank(after);
  }

  /** The first place where the marker can close; the content before it is never empty. */
  private closing(marker: Marker, contentFrom: number, limit: number): number | null {
    let at = contentFrom;
    // Code may begin and end with blanks, but must hold something else.
    if (marker === FENCE) while (isBlank(this.text.charAt(at))) at += 1;
    const lastStart = limit - marker.text.length;
    for (at += 1; at <= lastStart; at++) {
      if (!this.isMarker(marker, at)) continue;
      if (marker !== FENCE && isBlank(this.text[at - 1])) continue;
      if (!isLetterOrNumber(this.text.charAt(at + marker.text.length))) return at;
    }
    return null;
  }

  private isMarker(marker: Marker, at: number): boolean {
    return (
      this.text.startsWith(marker.text, at) &&
      !this.isLocked(at) &&
      !this.isLocked(at + marker.text.length - 1)
    );
  }
}

/** Ranges may overlap by the thousand, so their ends are counted instead of filling each one. */
function lockTest(length: number, ranges: TextRange[]): (at: number) => boolean {
  if (ranges.length === 0) return () => false;
  const depth = new Int32Array(length + 1);
  for (const { start, end } of ranges) {
    depth[start] += 1;
    depth[end] -= 1;
  }
  for (let at = 1; at <= length; at++) depth[at] += depth[at - 1];
  return (at) => depth[at] > 0;
}

function isLetterOrNumber(unit: string): boolean {
  return LETTER_OR_NUMBER.test(unit);
}

function isBlank(unit: string): boolean {
  return BLANK.test(unit);
}
