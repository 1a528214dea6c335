/*
 * Draws what stands around the chats in the list: a stack of cards, and two rows that lead to the
 * archived and the locked chats. Both rows are built on the same private `Entry`, which lays out
 * icon and label and leaves the right end to its children. Nothing here keeps state; counts and
 * people come in as props, and a press ends in a router navigation, for locked chats only after
 * the lock has agreed.
 */
import { router } from "expo-router";
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { PhraseCheckNudge } from "../../auth/keys/PhraseCheckNudge";
import type { User } from "../../db/peopleQueries";
import { t, tn } from "../../foundation/i18n";
import { openLockedChats } from "../../locks/chatLock";
import { MomentsStrip } from "../../moments/MomentsStrip";
import { BrowserNotificationsNudge } from "../../notifications/checkup/BrowserNotificationsNudge";
import { CheckupNudge } from "../../notifications/checkup/CheckupNudge";
import { notificationSettings } from "../../platform/notificationSettings";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";
import { UpdateNudge } from "../../updates/UpdateNudge";
import { BirthdayCard } from "./BirthdayCard";
import { AVATAR_SIZE } from "./ConversationRow";

interface FriendsProps {
  meId: string;
  usersById: ReadonlyMap<string, User>;
}

/** Above the chats. Each card decides for itself whether it shows: first what the app needs, then the friends. */
export function ChatListCards(friends: FriendsProps) {
  return (
    <>
      <UpdateNudge />
      {notificationSettings.read ? <CheckupNudge /> : <BrowserNotificationsNudge />}
      <PhraseCheckNudge />
      <MomentsStrip {...friends} />
      <BirthdayCard {...friends} />
    </>
  );
}

/**
 * The number at the end is the unread count when there is one, otherwise the count of archived
 * chats. With 7 archived and 2 unread it shows 2 in the accent color; with 0 unread, `unread ||
 * count` falls through to a pale 7. Screen readers get the `spoken` sentence instead, which is
 * built from `count`.
 */
export function ArchivedEntry({ count, unread }: { count: number; unread: number }) {
  const theme = useTheme();
  return (
    <Entry
      icon="archive-outline"
      label={t("Archived")}
      spoken={tn(count, "Archived, 1 chat", "Archived, {count} chats")}
      onPress={() => router.navigate("/archived")}
    >
      <ThemedText type="caption" style={{ color: unread > 0 ? theme.accent : theme.textTertiary }}>
        {unread || count}
      </ThemedText>
    </Entry>
  );
}

/**
 * Unlike the archive row, it shows no number, just a dot while `isUnread` holds. It passes no
 * `spoken`, so the dot carries its own accessibility label.
 */
export function LockedEntry({ isUnread }: { isUnread: boolean }) {
  const theme = useTheme();
  const open = async () => {
    // `openLockedChats` is awaited first, and a falsy answer leaves the person where they are.
    if (await openLockedChats()) router.navigate("/locked");
  };
  return (
    <Entry icon="lock-closed-outline" label={t("Locked chats")} onPress={open}>
      {isUnread && (
        <View
          role="img"
          accessibilityLabel={t("Unread messages")}
          style={[styles.dot, { backgroundColor: theme.accent }]}
        />
      )}
    </Entry>
  );
}

interface EntryProps {
  icon: IconName;
  label: string;
  /** What screen readers say in place of all that stands here. */
  spoken?: string;
  /**
   * May be an async function, as in `LockedEntry`; its promise is not awaited, so it has to deal
   * with its own outcome.
   */
  onPress: () => void;
  children: ReactNode;
}

/** A row that leads to other chats. */
function Entry({ icon, label, spoken, onPress, children }: EntryProps) {
  const theme = useTheme();
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={spoken}
      onPress={onPress}
      scaleTo={0.985}
      style={styles.entry}
    >
      <View style={styles.icon}>
        <Icon name={icon} size={22} color={theme.textSecondary} />
      </View>
      <ThemedText secondary style={styles.label}>
        {label}
      </ThemedText>
      {children}
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  entry: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    gap: 12,
    marginHorizontal: Spacing.two,
    minHeight: 48,
    paddingHorizontal: Spacing.two,
  },
  icon: { alignItems: "center", width: AVATAR_SIZE },
  label: { flex: 1, fontFamily: Fonts.medium },
  dot: { borderRadius: 5, height: 10, width: 10 },
});
