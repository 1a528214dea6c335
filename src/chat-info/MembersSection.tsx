/*
 * Lists the people now in the chat and, below them, the ways to bring people together: add a
 * member, invite by link, or start a new group with the same people. The first two ask the page to
 * open a sheet, the last one leaves for the new chat page. A channel uses the same list under a
 * different heading.
 */
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { useInfoPage } from "./infoPage";
import { MemberRow } from "./MemberRow";

export function MembersSection() {
  const { chat, currentMembers, isActiveGroup, rights, meId, show } = useInfoPage();
  // Without me, since the new group is to be made with the others. The ids travel as one route
  // parameter joined by commas, so u1 and u2 arrive as "u1,u2"; with nobody left the button is not
  // shown.
  const otherIds = currentMembers.map(({ userId }) => userId).filter((userId) => userId !== meId);
  return (
    <View style={styles.section}>
      <ThemedText type="caption" secondary accessibilityRole="header" style={styles.label}>
        {chat.channel ? t("FOLLOWERS") : t("MEMBERS")}
      </ThemedText>
      <Card padded={false} style={styles.people}>
        {currentMembers.map((member) => (
          <MemberRow key={member.userId} member={member} />
        ))}
      </Card>
      {isActiveGroup && rights.addMembers && (
        <>
          <Button
            variant="ghost"
            icon="person-add-outline"
            title={t("Add member")}
            onPress={() => show({ name: "addMember" })}
          />
          <Button
            variant="ghost"
            icon="qr-code-outline"
            title={t("Invite via link or QR code")}
            onPress={() => show({ name: "inviteLink" })}
          />
        </>
      )}
      {isActiveGroup && otherIds.length > 0 && (
        <Button
          variant="ghost"
          icon="people-outline"
          title={t("New group with these members")}
          onPress={() => router.navigate({ pathname: "/chat/new", params: { members: otherIds.join(",") } })}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: Spacing.two },
  label: { marginLeft: Spacing.one },
  people: { paddingVertical: Spacing.one },
});
