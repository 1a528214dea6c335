import type { AppDatabase } from "../db/handle";
import { t } from "../foundation/i18n";
import { firstNames } from "./names";

/** What somebody reads before they write to, or talk to, verified contacts whose security codes have changed. */
export function changedCodesWarning(db: AppDatabase, userIds: readonly string[]) {
  const who = firstNames(db, userIds);
  const isOne = userIds.length === 1;
  const reason = isOne
    ? t("You verified {who}, but {who}'s security code has changed since.", { who })
    : t("You verified {who}, but their security codes have changed since.", { who });
  return {
    title: isOne ? t("Security code changed") : t("Security codes changed"),
    reason:
      reason +
      t(" That happens when someone reinstalls Tolvex, or when someone else is trying to read along."),
  };
}
