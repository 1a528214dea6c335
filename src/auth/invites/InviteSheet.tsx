import { ScrollView, StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { listUsers } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { LIMITS } from "../../model/limits";
import { ILLUSTRATIONS } from "../../ui/art";
import { Button } from "../../ui/Button";
import { FloatingIllustration } from "../../ui/EmptyState";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { Spacing } from "../../ui/theme";
import { useKeptForm } from "../../ui/useKeptForm";
import { useNow } from "../../ui/useNow";
import { InviteRow } from "./InviteRow";
import { inviteStatus } from "./inviteStatus";
import { NewInviteCard } from "./NewInviteCard";
import { useInvites } from "./useInvites";

interface InviteSheetProps {
  visible: boolean;
  onClose: () => void;
}

/** Makes codes for people who may join, and shows what became of earlier ones. */
export function InviteSheet({ visible, onClose }: InviteSheetProps) {
  return (
    <BottomSheet ownScroll visible={visible} title={t("Invite friends")} onClose={onClose}>
      <SheetScroll>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.scroll}
          contentContainerStyle={styles.content}
        >
          <Invites />
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

function Invites() {
  const [note, setNote] = useKeptForm("invite", "", "");
  const { invites, created, isCreating, create, revoke } = useInvites();
  const people = useDbQuery((db) => listUsers(db), [], ["users"]);
  const now = useNow();

  const nameOf = (userId: string) => people.find(({ id }) => id === userId)?.displayName ?? null;
  const createFromNote = () => create(note.trim(), () => setNote(""));

  return (
    <>
      {created ? (
        <NewInviteCard key={created.code} {...created} />
      ) : (
        <View style={styles.intro}>
          <FloatingIllustration source={ILLUSTRATIONS.invites} size={112} />
          <ThemedText secondary style={styles.centered}>
            {t("Tolvex is invite-only. Make a code for a friend and send them the link.")}
          </ThemedText>
        </View>
      )}
      <TextField
        label={t("Who is it for? (optional)")}
        icon="person-add-outline"
        placeholder={t("Sofía")}
        value={note}
        onChangeText={setNote}
        maxLength={LIMITS.MAX_INVITE_NOTE_CHARS}
        autoComplete="off"
        returnKeyType="done"
        onSubmitEditing={createFromNote}
      />
      <Button
        title={created ? t("Make another invite") : t("Create invite")}
        variant={created ? "secondary" : "primary"}
        icon="sparkles-outline"
        loading={isCreating}
        onPress={createFromNote}
      />
      {invites.length > 0 && (
        <View>
          <ThemedText type="caption" secondary accessibilityRole="header">
            {t("YOUR INVITES")}
          </ThemedText>
          {invites.map((invite, index) => (
            <InviteRow
              key={invite.id}
              index={index}
              note={invite.note}
              status={inviteStatus(invite, nameOf, now)}
              onRevoke={() => revoke(invite.id)}
            />
          ))}
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  scroll: { maxHeight: 620 },
  content: { gap: Spacing.three, padding: Spacing.four, paddingTop: Spacing.one },
  intro: { alignItems: "center", gap: Spacing.two },
  centered: { textAlign: "center" },
});
