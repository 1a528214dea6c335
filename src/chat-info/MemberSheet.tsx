/*
 * Offers what can be done about one member: view the profile, block, report, change the role or
 * remove them. The page's sheet state holds just a user id, and the user is looked up here. Each
 * row first closes this sheet and then acts, because several actions open something else over the
 * page. Role changes go through the page's save, while blocking and removal are handed to their
 * own modules.
 */
import { router } from "expo-router";
import type { User } from "../db/peopleQueries";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { confirmBlock, unblock } from "../people/blocking";
import { Icon, type IconName } from "../ui/Icon";
import { BottomSheet, SheetRow } from "../ui/Sheet";
import { whenSheetsSettled } from "../ui/sheets";
import { useTheme } from "../ui/theme";
import { useLastGiven } from "../ui/useLastGiven";
import { useInfoPage } from "./infoPage";
import { canRemove, confirmRemoval } from "./removal";

/** What one can do about a member of a group. */
export function MemberSheet() {
  const { usersById, sheet, show } = useInfoPage();
  // Null while another sheet or none is open, and also when the id is not in the map; in each case
  // the sheet stays hidden.
  const user = (sheet?.name === "member" && usersById.get(sheet.userId)) || null;
  // Visibility follows user but the content follows shown, the last user there was. Otherwise the
  // title and the rows would vanish while the sheet is still sliding away.
  const shown = useLastGiven(user);
  return (
    <BottomSheet visible={user !== null} title={shown?.displayName} onClose={() => show(null)}>
      {shown && <Actions user={shown} />}
    </BottomSheet>
  );
}

function Actions({ user }: { user: User }) {
  const theme = useTheme();
  const page = useInfoPage();
  const { chat, members, isActiveGroup, rights, show, save } = page;
  const { id, displayName, blocked } = user;
  // The list can lack this user, so member may be undefined; the row for removal then does not
  // appear.
  const member = members.find(({ userId }) => userId === id);
  const isAdmin = member?.role === "admin";

  // The order is essential. Report, for example, calls show again with its own sheet: if
  // show(null) came after the action, it would close that sheet at once. The wait lets the closing
  // finish before anything new opens.
  const row = (icon: IconName, label: string, action: () => void, destructive = false) => (
    <SheetRow
      icon={<Icon name={icon} size={22} color={destructive ? theme.danger : theme.textSecondary} />}
      label={label}
      destructive={destructive}
      onPress={async () => {
        show(null);
        await whenSheetsSettled();
        action();
      }}
    />
  );
  // Sends the opposite of the role the row was drawn with: an admin becomes "member", anyone else
  // "admin". The message follows the same flag, so the two agree.
  const changeRole = () =>
    save(
      () => api.conversations.setRole(chat.id, id, isAdmin ? "member" : "admin"),
      isAdmin
        ? t("{who} is no longer an admin", { who: displayName })
        : t("{who} is now an admin", { who: displayName }),
    );
  // Role changes are offered just to the owner of an active group, and not for a member who is an
  // owner. Removal has its own test in canRemove, the same one the long press in the list uses.
  return (
    <>
      {row("person-circle-outline", t("View profile"), () =>
        router.navigate({ pathname: "/user/[id]", params: { id } }),
      )}
      {blocked
        ? row("hand-left-outline", t("Unblock"), () => unblock(user))
        : row("hand-left-outline", t("Block"), () => confirmBlock(user), true)}
      {row("flag-outline", t("Report"), () => show({ name: "report", user }), true)}
      {isActiveGroup &&
        rights.role === "owner" &&
        member?.role !== "owner" &&
        (isAdmin
          ? row("shield-outline", t("Remove admin"), changeRole)
          : row("shield-checkmark-outline", t("Make admin"), changeRole))}
      {member &&
        canRemove(page, member) &&
        row("person-remove-outline", t("Remove from group"), () => confirmRemoval(page, id), true)}
    </>
  );
}
