import type { User } from "../../db/peopleQueries";
import { t, tn } from "../../foundation/i18n";
import type { MomentAudience } from "../../model/moments";
import { notEncryptedUntil } from "../../people/notEncryptedUntil";
import type { AudiencePlan } from "./shareMoment";

/** Whether the service could read the moment, and who has to do something about it. Null while nobody knows. */
export function privacyLine(
  plan: AudiencePlan | null,
  meId: string,
  usersById: ReadonlyMap<string, Pick<User, "displayName">>,
): string | null {
  if (!plan) return null;
  if (plan.sealed) return t("End-to-end encrypted: not even Tolvex’s server can see it.");
  const firstNameOf = (userId: string) => usersById.get(userId)?.displayName.split(" ", 1)[0] ?? t("Someone");
  return notEncryptedUntil(plan.waitingFor, { meId, firstNameOf }) ?? t("Not end-to-end encrypted");
}

/** `closeCount`: how many people are on the list of close friends; null while nobody knows. */
export function audienceNote(
  audience: MomentAudience,
  closeCount: number | null,
  isListKnown: boolean,
): string {
  if (audience === "everyone") return t("Everyone on Tolvex sees it for 24 hours. You see who viewed it.");
  if (!isListKnown)
    return t("Tap Edit list and save it first: this phone doesn’t know your close friends yet.");
  if (closeCount === 0) return t("Your close friends list is empty: tap Edit list to add people.");
  if (closeCount === null) return t("Only your close friends see it, for 24 hours.");
  return tn(
    closeCount,
    "Only your 1 close friend sees it, for 24 hours.",
    "Only your {count} close friends see it, for 24 hours.",
  );
}
