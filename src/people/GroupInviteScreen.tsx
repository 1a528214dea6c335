import { useLocalSearchParams } from "expo-router";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { useAuthStore } from "../auth/authStore";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t, tn } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import type { GroupInvitePreview } from "../model/conversations";
import { storeChat } from "../sync/storeChat";
import { Avatar } from "../ui/Avatar";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { useInFront } from "../ui/useInFront";
import { useGroupInvite } from "./useGroupInvite";

/** Where a group's link leads. */
export function GroupInviteScreen() {
  const { t: token = "" } = useLocalSearchParams<{ t?: string }>();
  const invite = useGroupInvite(token);
  return (
    <Screen scroll header>
      {invite.status === "loading" && (
        <View style={styles.middle}>
          <ThemedText secondary>{t("Opening the group link…")}</ThemedText>
        </View>
      )}
      {invite.status === "gone" && (
        <EmptyState
          icon="link-outline"
          title={t("This group link was reset or turned off")}
          text={t("Ask someone in the group for a new one.")}
        />
      )}
      {invite.status === "failed" && <EmptyState icon="cloud-offline-outline" title={invite.message} />}
      {invite.status === "ready" && <Invitation token={token} group={invite.group} />}
    </Screen>
  );
}

function Invitation({ token, group }: { token: string; group: GroupInvitePreview }) {
  const { conversationId, avatarBlobId, memberCount, member } = group;
  const name = group.name ?? t("Group");
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const [isJoining, setJoining] = useState(false);
  const isInFront = useInFront();

  const join = async () => {
    setJoining(true);
    try {
      const chat = await api.groupInvites.join(token);
      storeChat(chat, meId);
      if (isInFront()) goToChat(chat.id, { closesPage: true });
    } catch (error) {
      void tell(t("Could not join"), errorMessage(error));
    } finally {
      setJoining(false);
    }
  };
  return (
    <>
      <Animated.View entering={FadeIn.duration(200)} style={styles.middle}>
        <Avatar id={conversationId} name={name} size={96} avatarBlobId={avatarBlobId} ring />
        <View>
          <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
            {name}
          </ThemedText>
          <ThemedText secondary style={styles.centered}>
            {tn(memberCount, "1 member", "{count} members")}
          </ThemedText>
        </View>
        <ThemedText secondary style={[styles.centered, styles.note]}>
          {member
            ? t("You are in this group.")
            : t("Anyone on Tolvex with this link can join. Everyone in the group sees that you joined.")}
        </ThemedText>
      </Animated.View>
      {member ? (
        <Button
          size="lg"
          icon="chatbubbles"
          title={t("Open group")}
          onPress={() => goToChat(conversationId, { closesPage: true })}
        />
      ) : (
        <Button size="lg" icon="people" title={t("Join group")} loading={isJoining} onPress={join} />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  middle: { alignItems: "center", flex: 1, gap: Spacing.three, justifyContent: "center" },
  centered: { textAlign: "center" },
  note: { maxWidth: 340 },
});
