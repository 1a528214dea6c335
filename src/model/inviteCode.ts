/** Without I, O, 0 and 1, which look alike when a code is read out or copied by hand. */
export const INVITE_ALPHABET = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

export const INVITE_RAW_RE = /^[A-HJ-NP-Z2-9]{8}$/;

const PREFIX = "BV";

/** "ABCDEFGH" as people see it: "BV-ABCD-EFGH". */
export function formatInviteCode(rawCode: string): string {
  return `${PREFIX}-${rawCode.slice(0, 4)}-${rawCode.slice(4, 8)}`;
}

/** The raw code in a typed or pasted text, or null when it holds none. */
export function normalizeInviteCode(typed: string): string | null {
  const characters = typed.toUpperCase().replace(/[^A-Z0-9]/g, "");
  // "BV" is also a fine beginning of a code, so only the length tells whether it is the prefix.
  const hasPrefix = characters.length === 10 && characters.startsWith(PREFIX);
  const rawCode = hasPrefix ? characters.slice(2) : characters;
  return INVITE_RAW_RE.test(rawCode) ? rawCode : null;
}

/** For the field, from whatever a link carried; empty when that is no code. */
export function inviteCodeFrom(carried: string | undefined): string {
  const code = carried && normalizeInviteCode(carried);
  return code ? formatInviteCode(code) : "";
}
