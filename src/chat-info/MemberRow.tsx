/*
 * Draws one person in the member list, with avatar, name, role badge and a line about their state.
 * Name and state come from the page's map of users, while the role comes from the membership. For
 * other people in a group the row can be pressed: a tap asks the page to open the member sheet,
 * and a long press goes straight to the question about removal.
 */
import { StyleSheet, View } from "react-native";
import type { SteadyMember } from "../chats/chatFacts";
import { msg, t } from "../foundation/i18n";
import type { MemberRole } from "../model/enumerations";
import { statusLine } from "../people/status";
import { Avatar } from "../ui/Avatar";
import { Icon } from "../ui/Icon";
import { WIDE_ROW } from "../ui/listRows";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { useInfoPage } from "./infoPage";
import { canRemove, confirmRemoval } from "./removal";

/**
 * The labels are only marked for translation here and go through t when drawn, because this table
 * is built once, when the module loads. A null label means that the role is not mentioned at all,
 * neither as a badge nor to screen readers.
 */
export const ROLE_LABELS: Readonly<Record<MemberRole, string | null>> = {
  owner: msg("Owner"),
  admin: msg("Admin"),
  member: null,
};

export function MemberRow({ member }: { member: SteadyMember }) {
  const theme = useTheme();
  const now = useNow();
  const page = useInfoPage();
  const { isGroup, usersById, meId, show } = page;
  const { userId, role } = member;
  const isMe = userId === meId;
  // The user can be missing from the map. The row then shows "Unknown", a "?" as the avatar's name
  // and an empty second line. For a known user that line prefers deletion, then the status, then
  // the username, and adds the block at the end.
  const user = usersById.get(userId);
  const name = user?.displayName ?? t("Unknown");

  const row = (
    <>
      <Avatar id={userId} name={user?.displayName ?? "?"} size={40} avatarBlobId={user?.avatarBlobId} />
      <View style={styles.words}>
        <View style={styles.line}>
          <ThemedText type="bodyStrong" numberOfLines={1} style={styles.name}>
            {isMe ? name + t(" (you)") : name}
          </ThemedText>
          {isGroup && <RoleBadge role={role} />}
        </View>
        <ThemedText type="small" secondary numberOfLines={1}>
          {user?.deleted
            ? t("This account was deleted")
            : (statusLine(user, now) ?? (user ? `@${user.username}` : ""))}
          {user?.blocked && t(" · blocked")}
        </ThemedText>
      </View>
    </>
  );
  // The sheet is about members of a group other than oneself, so my own row and the rows of any
  // other chat stay plain, with no press and no dots.
  if (!isGroup || isMe) return <View style={styles.row}>{row}</View>;

  // The spoken label replaces the texts inside the row, so the role has to be part of it: an admin
  // named Ana is read as "Ana, admin", an ordinary member just as "Ana".
  const roleLabel = ROLE_LABELS[role];
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={roleLabel ? `${name}, ${t(roleLabel).toLowerCase()}` : name}
      onPress={() => show({ name: "member", userId })}
      onLongPress={canRemove(page, member) ? () => void confirmRemoval(page, userId) : undefined}
      scaleTo={0.99}
      dimTo={0.9}
      style={styles.row}
    >
      {row}
      <Icon name="ellipsis-horizontal" size={18} color={theme.textTertiary} />
    </PressableScale>
  );
}

/**
 * Returns nothing for an ordinary member, so callers can render it without checking the role
 * first.
 */
export function RoleBadge({ role }: { role: MemberRole }) {
  const theme = useTheme();
  const label = ROLE_LABELS[role];
  if (!label) return null;
  // Only owner and admin get this far: the owner's badge is filled with the accent, the admin's
  // with its softer shade.
  const look =
    role === "owner"
      ? { backgroundColor: theme.accent, color: theme.onAccent }
      : { backgroundColor: theme.accentSoft, color: theme.accent };
  return <ThemedText style={[styles.badge, look]}>{t(label)}</ThemedText>;
}

const styles = StyleSheet.create({
  row: { ...WIDE_ROW, paddingVertical: 10 },
  words: { flex: 1, minWidth: 0 },
  line: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  name: { flexShrink: 1 },
  badge: {
    borderRadius: Radius.pill,
    fontFamily: Fonts.semibold,
    fontSize: 11,
    lineHeight: 16,
    overflow: "hidden",
    paddingHorizontal: Spacing.two,
    paddingVertical: 1,
  },
});
