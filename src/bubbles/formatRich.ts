import type { Mention } from "../model/content";
import {
  type FormattedBlock,
  type FormattedRun,
  linkWithoutMarkers,
  parseFormatting,
} from "../model/formatting";
import { type RichRun as Part, splitRich } from "../model/mentions";

/** A stretch of text that is drawn in one way. */
export interface RichRun extends FormattedRun {
  text: string;
  url?: string;
  mention?: Mention;
}

export interface RichBlock extends Omit<FormattedBlock, "runs"> {
  runs: RichRun[];
}

const SHORTEST_ADDRESS = 3;

/** A message's text with its formatting, links and mentions. */
export function formatRich(text: string, mentions: Mention[]): RichBlock[] {
  const parts = splitRich(text, mentions).flatMap(withoutMarkers);
  const locked = parts
    .filter(isSpecial)
    .map(({ start, text: { length } }) => ({ start, end: start + length }));
  const cut = partCutter(text, parts);
  return parseFormatting(text, locked).map((block) => ({ ...block, runs: block.runs.flatMap(cut) }));
}

/** A quick look, for the many texts that can have neither formatting nor links nor mentions. */
export function isSurelyPlain(text: string): boolean {
  return !/[*_~`|@]|https?:|www\.|^(?:>|-|\d{1,3}\.) /im.test(text);
}

/** Whether it can be drawn as it is. */
export function isPlainText(blocks: RichBlock[]): boolean {
  return blocks.every(({ type, runs }) => type === "text" && runs.every(isPlainRun));
}

function isPlainRun({ bold, italic, strike, code, spoiler, url, mention }: RichRun): boolean {
  return !(bold || italic || strike || code || url || mention) && spoiler === undefined;
}

function isSpecial({ url, mention }: Part): boolean {
  return url !== undefined || mention !== undefined;
}

/** A marker right behind a link closes a style and is no part of the address. */
function withoutMarkers(part: Part): Part[] {
  const { text, start, url } = part;
  if (url === undefined) return [part];
  const link = linkWithoutMarkers(text);
  if (link === text) return [part];
  if (link.replace(/^(?:https?:\/\/|www\.)/i, "").length < SHORTEST_ADDRESS) return [{ text, start }];
  return [
    { text: link, start, url: link },
    { text: text.slice(link.length), start: start + link.length },
  ];
}

/** Cuts runs at the edges of links and mentions. Both come in text order, so one walk through the parts will do. */
function partCutter(text: string, parts: Part[]) {
  let current = 0;
  return (run: FormattedRun): RichRun[] => {
    if (run.code) return [{ ...run, text: text.slice(run.start, run.end) }];
    const pieces: RichRun[] = [];
    for (let start = run.start; start < run.end; ) {
      while (endOf(parts[current]) <= start) current += 1;
      const { url, mention } = parts[current];
      const end = Math.min(run.end, endOf(parts[current]));
      pieces.push({
        ...run,
        start,
        end,
        text: text.slice(start, end),
        ...(url !== undefined && { url }),
        ...(mention && { mention }),
      });
      start = end;
    }
    return pieces;
  };
}

function endOf({ start, text }: Part): number {
  return start + text.length;
}
