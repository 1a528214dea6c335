/** The second tap of a double one comes within this time. */
const DOUBLE_TAP_MS = 500;

let last = { answer: "", at: 0 };

/** For answers that one more tap takes back: a double tap mustn't. */
export function isTappedAgain(answer: string): boolean {
  const before = last;
  last = { answer, at: Date.now() };
  return before.answer === answer && last.at - before.at < DOUBLE_TAP_MS;
}
