/*
 * Picks a sentence for a thrown value, from the most specific kind to the least, and translates
 * it.
 */
import { DatabaseError } from "../db/DatabaseError";
import { ApiError } from "./api";
import { t } from "./i18n";

/** What the user reads about a failure, whatever was thrown. */
export function errorMessage(error: unknown): string {
  if (error instanceof ApiError) {
    if (error.code === "network") return t("Could not reach the server. Check your connection.");
    if (error.code === "rate_limited") return t("Too many attempts. Please wait a minute.");
    // The message itself is the key for the translation. One without an entry is shown unchanged.
    return t(error.message);
  }
  if (error instanceof DatabaseError && error.failure === "full") return t("Your phone's storage is full");
  return error instanceof Error ? t(error.message) : t("Something went wrong");
}
