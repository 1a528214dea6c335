/*
 * Holds the title and text for each way in which a scan can fail; msg leaves the translating to
 * whoever shows them, as useVerification does with the title.
 */
import type { checkScanned } from "../crypto/securityCodes";
import { msg } from "../foundation/i18n";

/**
 * Follows the return type of checkScanned: a new outcome there won't compile here until it has its
 * words.
 */
export type ScanProblem = Exclude<ReturnType<typeof checkScanned>, "match">;

export const SCAN_PROBLEMS: Readonly<Record<ScanProblem, { title: string; text: string }>> = {
  mismatch: {
    title: msg("The codes don't match"),
    text: msg(
      "Someone may be between you and {name}, or one of you has new keys. Open this screen again on both phones and scan once more. Until the codes match, don't send {name} anything private.",
    ),
  },
  "other-people": {
    title: msg("That's a different security code"),
    text: msg(
      "It belongs to someone else. On {name}'s phone, open your profile and tap Security code, then scan again.",
    ),
  },
  "not-a-code": {
    title: msg("Not a security code"),
    text: msg("That QR code isn't from Tolvex. Scan the one on {name}'s Security code screen."),
  },
};
