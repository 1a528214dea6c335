/*
 * Draws the top of the info page: a picture over a soft glow, the title and one line about the
 * chat, plus the status and a profile button when there is another person to show. All of it comes
 * from the page state behind useInfoPage, so nothing is handed down as props. Whoever may edit the
 * group can press the picture, which asks the page to open its photo sheet; for everybody else it
 * is a plain image.
 */
import { router } from "expo-router";
import { useId } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInUp } from "react-native-reanimated";
import Svg, { Defs, RadialGradient, Rect, Stop } from "react-native-svg";
import { ChatPicture } from "../chats/ChatPicture";
import { t, tn } from "../foundation/i18n";
import { statusLine } from "../people/status";
import { Avatar } from "../ui/Avatar";
import { Button } from "../ui/Button";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { type InfoPage, useInfoPage } from "./infoPage";

/**
 * The badge and the corner radius in the styles below are laid out around this size, so they need
 * a look when it changes.
 */
const PICTURE = 96;
const GLOW = { width: 460, height: 220 };

/** Who the chat is with. */
export function Hero() {
  const theme = useTheme();
  // A status can depend on the time that has passed, so the current time is handed to statusLine
  // instead of being read inside it.
  const now = useNow();
  const page = useInfoPage();
  const { title, isGroup, otherUser } = page;
  // A group has no single person whose status could be shown; null leaves the whole pill out, not
  // just its text.
  const status = isGroup ? null : statusLine(otherUser, now);
  return (
    <View style={styles.hero}>
      <Glow />
      <Animated.View entering={FadeInUp.duration(300)} style={styles.content}>
        <Picture />
        <View style={styles.names}>
          <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
            {title}
          </ThemedText>
          <ThemedText secondary style={styles.centered}>
            {subtitleOf(page)}
          </ThemedText>
        </View>
        {status && (
          <View style={[styles.status, { backgroundColor: theme.surface, borderColor: theme.border }]}>
            <ThemedText type="small" numberOfLines={1}>
              {status}
            </ThemedText>
          </View>
        )}
        {otherUser && !otherUser.deleted && (
          <Button
            variant="ghost"
            icon="person-circle-outline"
            title={t("View profile")}
            onPress={() => router.navigate({ pathname: "/user/[id]", params: { id: otherUser.id } })}
          />
        )}
      </Animated.View>
    </View>
  );
}

/** Of the accent's colour, behind the picture. */
function Glow() {
  const { accent } = useTheme();
  // The Rect finds its gradient through this id. An id of its own for each instance keeps two
  // glows that are mounted together from using each other's gradient.
  const id = useId();
  return (
    <View style={styles.glow}>
      <Svg width={GLOW.width} height={GLOW.height}>
        <Defs>
          <RadialGradient id={id}>
            <Stop offset="0" stopColor={accent} stopOpacity={0.3} />
            <Stop offset="0.5" stopColor={accent} stopOpacity={0.1} />
            <Stop offset="1" stopColor={accent} stopOpacity={0} />
          </RadialGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
    </View>
  );
}

/**
 * A group has a blob of its own for its photo. Any other chat is drawn from its members instead,
 * which is why ChatPicture needs their ids, the known users and my own id.
 */
function Picture() {
  const theme = useTheme();
  const { chat, title, isGroup, members, usersById, meId, canEditGroup, isBusy, show } = useInfoPage();
  const picture = isGroup ? (
    <Avatar id={chat.id} name={title} size={PICTURE} avatarBlobId={chat.avatarBlobId} ring />
  ) : (
    <ChatPicture
      item={{ conversation: chat, memberIds: members.map(({ userId }) => userId) }}
      title={title}
      usersById={usersById}
      meId={meId}
      size={PICTURE}
      ring
    />
  );
  // Without the right to edit, nothing here reacts to a press. The wrapper still groups the
  // picture into one element for screen readers, announced as an image.
  if (!canEditGroup) {
    return (
      <View accessible accessibilityRole="image" accessibilityLabel={t("Photo")}>
        {picture}
      </View>
    );
  }
  // Disabled while the page is busy, so that no second change starts from here during a running
  // one. The press only opens the sheet; picking and uploading happen there.
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t("Change group photo")}
      disabled={isBusy}
      onPress={() => show({ name: "photo" })}
      style={styles.round}
    >
      {picture}
      <View style={[styles.camera, { backgroundColor: theme.accent, borderColor: theme.background }]}>
        <Icon name="camera" size={15} color={theme.onAccent} />
      </View>
    </PressableScale>
  );
}

function subtitleOf({ chat, isGroup, currentMembers, otherUser }: InfoPage): string {
  if (isGroup) return tn(currentMembers.length, "1 member", "{count} members");
  if (chat.noteToSelf) return t("Only you, on all your devices");
  if (!otherUser) return "";
  if (otherUser.deleted) return t("This account was deleted");
  return `@${otherUser.username}${otherUser.blocked ? t(" · blocked") : ""}`;
}

/**
 * The camera badge is 34 wide and high and hangs 4 over the picture's lower right corner. A radius
 * of 96 is more than half of the picture's 96, which is enough to make the pressable area's
 * corners fully round.
 */
const styles = StyleSheet.create({
  hero: { alignItems: "center" },
  // From the upper edge of the page on, where the header would cut it off.
  glow: { position: "absolute", top: -Spacing.four },
  content: { alignItems: "center", alignSelf: "stretch", gap: Spacing.three },
  round: { borderRadius: PICTURE },
  camera: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: 3,
    bottom: -4,
    height: 34,
    justifyContent: "center",
    position: "absolute",
    right: -4,
    width: 34,
  },
  names: { alignItems: "center", gap: Spacing.one },
  centered: { textAlign: "center" },
  status: {
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    maxWidth: "90%",
    paddingHorizontal: Spacing.three,
    paddingVertical: 6,
  },
});
