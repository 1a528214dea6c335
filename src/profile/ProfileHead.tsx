import { StyleSheet, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import { VerifiedBadge } from "../chat/header/VerifiedBadge";
import { isBirthday } from "../chats/birthdays";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { isoDay } from "../foundation/rules/days";
import { statusLine } from "../people/status";
import { Avatar } from "../ui/Avatar";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { ReachButtons } from "./ReachButtons";

interface ProfileHeadProps {
  person: User;
  meId: string;
  usersById: ReadonlyMap<string, User>;
}

const AVATAR = 104;
const RING = 5;
/** It takes narrower letters to stand there whole. */
const LONG_NAME = 24;

/** Who it is, over the lower edge of the cover. */
export function ProfileHead({ person, meId, usersById }: ProfileHeadProps) {
  const theme = useTheme();
  const now = useNow();
  const { id, displayName, username, avatarBlobId, birthday, bio, deleted } = person;
  const isMe = id === meId;
  const hasBirthday = isBirthday(birthday, isoDay(new Date(now)));
  const status = statusLine(person, now);
  return (
    <View style={styles.head}>
      <Animated.View
        entering={ZoomIn.springify().damping(14)}
        style={[styles.ring, { backgroundColor: theme.background }]}
      >
        <Avatar id={id} name={displayName} size={AVATAR} avatarBlobId={avatarBlobId} />
      </Animated.View>
      <View style={styles.names}>
        <View style={styles.name}>
          <ThemedText
            type={displayName.length > LONG_NAME ? "heading" : "title"}
            accessibilityRole="header"
            numberOfLines={2}
            style={styles.centered}
          >
            {hasBirthday ? `${displayName} 🎂` : displayName}
          </ThemedText>
          {!isMe && <VerifiedBadge userId={id} size={20} />}
        </View>
        <ThemedText secondary>{deleted ? t("This account was deleted") : `@${username}`}</ThemedText>
      </View>
      {status && (
        <View style={[styles.pill, { backgroundColor: theme.surface, borderColor: theme.border }]}>
          <ThemedText type="small">{status}</ThemedText>
        </View>
      )}
      {hasBirthday && !isMe && (
        <View style={[styles.pill, styles.birthday]}>
          <ThemedText type="small" style={styles.birthdayText}>
            {t("🎉 It's {value}'s birthday today", { value: displayName.split(" ")[0] })}
          </ThemedText>
        </View>
      )}
      {bio && <ThemedText style={styles.centered}>{bio}</ThemedText>}
      {!isMe && !deleted && <ReachButtons person={person} meId={meId} usersById={usersById} />}
    </View>
  );
}

const styles = StyleSheet.create({
  head: { alignItems: "center", gap: Spacing.three, marginTop: -(AVATAR / 2 + RING) },
  ring: { borderRadius: AVATAR, padding: RING },
  names: { alignItems: "center", gap: Spacing.one },
  name: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  centered: { flexShrink: 1, textAlign: "center" },
  pill: {
    borderColor: "transparent",
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    paddingHorizontal: Spacing.three,
    paddingVertical: 6,
  },
  birthday: { backgroundColor: "rgba(242,153,74,0.16)" },
  birthdayText: { color: "#E07B1F", fontFamily: Fonts.semibold },
});
