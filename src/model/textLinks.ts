import { WEB_ADDRESS, withoutTrailing } from "./formatting";

export interface LinkedRun {
  text: string;
  /** Where the run stands in the whole text. */
  start: number;
  /** The link as written; only on links. */
  url?: string;
}

/** The text as plain runs and links, without the punctuation that ends a sentence. */
export function splitLinks(text: string): LinkedRun[] {
  const runs: LinkedRun[] = [];
  let plainFrom = 0;
  const emitPlain = (end: number) => {
    if (plainFrom < end) runs.push({ text: text.slice(plainFrom, end), start: plainFrom });
  };
  for (const match of text.matchAll(WEB_ADDRESS)) {
    const [found, opening] = match;
    const url = withoutSentenceEnd(found);
    if (url.length - opening.length < 3) continue;
    emitPlain(match.index);
    runs.push({ text: url, start: match.index, url });
    plainFrom = match.index + url.length;
  }
  emitPlain(text.length);
  return runs.length > 0 ? runs : [{ text, start: 0 }];
}

/** The address to open for a link as people write it. */
export function normalizeUrl(link: string): string {
  return /^https?:\/\//i.test(link) ? link : `https://${link}`;
}

function withoutSentenceEnd(found: string): string {
  const url = withoutTrailing(found, ".,!?;:'\"’”)]");
  const closesOwnBracket = found[url.length] === ")" && count(url, "(") > count(url, ")");
  return closesOwnBracket ? `${url})` : url;
}

function count(text: string, unit: string): number {
  return text.split(unit).length - 1;
}
