import { t } from "../foundation/i18n";
import { EmptyState } from "../ui/EmptyState";

/** In place of a list of friends. */
export function NobodyFound({ isWithoutFriends }: { isWithoutFriends: boolean }) {
  return isWithoutFriends ? (
    <EmptyState
      icon="people-outline"
      title={t("No friends yet")}
      text={t("Friends appear here once they register with an invite code.")}
    />
  ) : (
    <EmptyState icon="people-outline" title={t("No matches")} text={t("Try another name.")} />
  );
}
