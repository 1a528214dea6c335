/*
 * Shows the signed-in user at the top of settings: a gradient banner, the avatar overlapping its
 * edge, the names, the status and the buttons for photo and profile. The data comes from the auth
 * store, so a change to the stored user redraws the card.
 */
import { LinearGradient } from "expo-linear-gradient";
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { t } from "../foundation/i18n";
import { Avatar } from "../ui/Avatar";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { ChangePhotoButton } from "./ChangePhotoButton";
import { StatusPill } from "./StatusPill";

export function ProfileCard() {
  const theme = useTheme();
  // May be missing, hence the optional reads below; the avatar then gets "me" and "?" in place of
  // an id and a name.
  const me = useAuthStore((auth) => auth.me);
  return (
    <Card padded={false} style={styles.card}>
      <LinearGradient
        colors={[theme.gradientStart, theme.gradientEnd]}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        style={styles.banner}
      />
      <View style={[styles.ring, { backgroundColor: theme.surface }]}>
        <Avatar
          id={me?.id ?? "me"}
          name={me?.displayName ?? "?"}
          size={AVATAR}
          avatarBlobId={me?.avatarBlobId}
        />
      </View>
      <View style={styles.names}>
        <ThemedText type="heading" style={styles.centered}>
          {me?.displayName}
        </ThemedText>
        <ThemedText secondary>@{me?.username}</ThemedText>
      </View>
      <StatusPill />
      <View style={styles.buttons}>
        <ChangePhotoButton />
        <Button
          title={t("Edit profile")}
          variant="ghost"
          icon="id-card-outline"
          onPress={() => router.navigate("/profile/edit")}
          style={styles.button}
        />
      </View>
    </Card>
  );
}

/**
 * Diameter of the avatar. The ring adds 4 on each side, making 76 + 2 × 4 = 84 in all.
 */
const AVATAR = 76;
const RING = 4;

/**
 * The ring's negative margin cancels the card's gap (`Spacing.two`) and then lifts the ring by
 * half its height, 76 / 2 + 4 = 42. This puts the avatar's centre on the banner's lower edge.
 * Changing the gap, `AVATAR` or `RING` without this formula would shift it.
 */
const styles = StyleSheet.create({
  card: { alignItems: "center", gap: Spacing.two, paddingBottom: Spacing.three },
  banner: { alignSelf: "stretch", height: 72 },
  ring: { borderRadius: AVATAR, marginTop: -(AVATAR / 2 + RING + Spacing.two), padding: RING },
  names: { alignItems: "center", paddingHorizontal: Spacing.three },
  button: { paddingHorizontal: 12 },
  buttons: { flexDirection: "row", flexWrap: "wrap", justifyContent: "center" },
  centered: { textAlign: "center" },
});
