/*
 * Turns whatever was thrown while keys were restored into a translated sentence. Codes that call
 * for advice about the phrase or the backup are answered first; the rest goes on to the more
 * general messages, which any other caller can use as well.
 */
import { ApiError } from "../../foundation/api";
import { t } from "../../foundation/i18n";
import { KeySetupError } from "./KeySetupError";

/** Why the keys could not be restored, and what to do about it. */
export function restoreMessage(error: unknown): string {
  if (!(error instanceof KeySetupError)) return failureMessage(error);
  switch (error.code) {
    case "wrong-phrase":
      // One code covers both cases; the flag marks a phrase that fits keys the account had before.
      return error.isOldPhrase
        ? t("That phrase belongs to older keys of this account.")
        : t("That phrase doesn't unlock this account. Check each word and the order.");
    case "no-backup":
      return t("This account has no backup to restore. Start over to get new keys.");
    case "invalid-phrase":
      return t("That isn't a valid recovery phrase. Check the spelling and the order.");
    // "overtaken" also comes through here and gets its own sentence there.
    default:
      return failureMessage(error);
  }
}

export function failureMessage(error: unknown): string {
  if (error instanceof KeySetupError && error.code === "overtaken") {
    return t("This account has new keys; enter the recovery phrase");
  }
  return error instanceof ApiError && error.code === "network"
    ? t("Couldn't reach Tolvex. Check your connection and try again.")
    : t("Something went wrong. Try again.");
}
