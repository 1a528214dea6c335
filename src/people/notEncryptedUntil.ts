/*
 * Puts the people who still have to update into one sentence.
 */
import { t } from "../foundation/i18n";

interface People {
  meId: string;
  firstNameOf: (userId: string) => string;
}

/** Who has to do something before things can be encrypted. Null when they wait for nobody. */
export function notEncryptedUntil(
  waitingFor: readonly string[],
  { meId, firstNameOf }: People,
): string | null {
  // Comes before the count: with oneself among three people, the sentence still speaks only of
  // one's own phones.
  if (waitingFor.includes(meId)) {
    return t("Not end-to-end encrypted until all your phones run the latest Tolvex.");
  }
  const [name, other] = waitingFor.slice(0, 2).map(firstNameOf);
  switch (waitingFor.length) {
    case 0:
      return null;
    case 1:
      return t("Not end-to-end encrypted until {name} updates Tolvex.", { name });
    case 2:
      return t("Not end-to-end encrypted until {name} and {other} update Tolvex.", { name, other });
    default:
      // Four people give one name and 3 others. The count is at least 2 here, so the plural fits.
      return t("Not end-to-end encrypted until {name} and {count} others update Tolvex.", {
        name,
        count: waitingFor.length - 1,
      });
  }
}
