const MAX_LENGTH = 16;

/**
 * What people see as one sign: flags, and signs with skin tones, joined ones or marks on them. Phones have no
 * `Intl.Segmenter`.
 */
const WHOLE_SIGN =
  /[\u{1F1E6}-\u{1F1FF}]{2}|\P{M}(?:\p{M}|[\u{1F3FB}-\u{1F3FF}\u{E0020}-\u{E007F}]|\u200D\P{M})*/gsu;

/** A field for one emoji: another one takes the place of the first. What would not fit is left out whole. */
export function nextEmoji(before: string, typed: string): string {
  const isAdded = typed.length > before.length && typed.startsWith(before);
  const given = isAdded ? typed.slice(before.length) : typed;
  let kept = "";
  for (const sign of given.match(WHOLE_SIGN) ?? []) {
    if (kept.length + sign.length > MAX_LENGTH) break;
    kept += sign;
  }
  return kept;
}
