import { NOTICE_MS } from "../platform/tapRule";

let last = { answer: "", at: 0 };

/** For answers that one more tap takes back: a double tap mustn't. */
export function isTappedAgain(answer: string): boolean {
  const before = last;
  last = { answer, at: Date.now() };
  return before.answer === answer && last.at - before.at < NOTICE_MS;
}
