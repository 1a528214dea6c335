import { ScrollView, StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import type { Message } from "../../db/messageQueries";
import { type ConversationMember, listMembers } from "../../db/peopleQueries";
import { msg, t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { formatTime } from "../../ui/dates";
import { Icon } from "../../ui/Icon";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, useChatFacts, usePanel } from "../chatControls";
import { messageTime } from "../messages/messageRows";

const STATES = {
  sent: { icon: "checkmark", label: msg("Sent"), tint: "textSecondary" },
  delivered: { icon: "checkmark-done", label: msg("Delivered"), tint: "textSecondary" },
  read: { icon: "checkmark-done", label: msg("Read"), tint: "accent" },
} as const;

/** How far a message to a group has come with each of its members. */
export function MessageInfoSheet() {
  const { panels } = useChatControls();
  const infoRow = usePanel((state) => state.infoRow);
  const message = useLastGiven(infoRow)?.message;
  return (
    <BottomSheet
      ownScroll
      visible={infoRow !== null}
      onClose={() => panels.setState({ infoRow: null })}
      title={t("Message info")}
    >
      {message && (
        <>
          <ThemedText type="small" secondary style={styles.sentAt}>
            {t("Sent {value}", { value: formatTime(messageTime(message)) })}
            {message.editedAt !== null && t(" · edited")}
          </ThemedText>
          <Receivers message={message} />
        </>
      )}
    </BottomSheet>
  );
}

/** Exists while the sheet can be seen, and asks the database only then. */
function Receivers({ message }: { message: Message }) {
  const { id, meId } = useChatControls();
  const { usersById } = useChatFacts();
  const members = useDbQuery((db) => listMembers(db, id), [id], ["conversation_members"]);
  const receivers = members.filter(
    ({ userId, leftAt, joinedAt }) => userId !== meId && leftAt === null && joinedAt <= messageTime(message),
  );
  return (
    <SheetScroll>
      <ScrollView style={styles.list}>
        {receivers.map((member) => (
          <Receiver
            key={member.userId}
            userId={member.userId}
            name={usersById.get(member.userId)?.displayName ?? t("Unknown")}
            avatarBlobId={usersById.get(member.userId)?.avatarBlobId}
            state={stateWith(member, message.seq)}
          />
        ))}
      </ScrollView>
    </SheetScroll>
  );
}

interface ReceiverProps {
  userId: string;
  name: string;
  avatarBlobId: string | null | undefined;
  state: keyof typeof STATES;
}

function Receiver({ userId, name, avatarBlobId, state }: ReceiverProps) {
  const theme = useTheme();
  const { icon, label, tint } = STATES[state];
  return (
    <View style={styles.receiver}>
      <Avatar id={userId} name={name} size={36} avatarBlobId={avatarBlobId} />
      <ThemedText numberOfLines={1} style={styles.name}>
        {name}
      </ThemedText>
      <Icon name={icon} size={16} color={theme[tint]} />
      <ThemedText type="small" style={{ color: theme[tint] }}>
        {t(label)}
      </ThemedText>
    </View>
  );
}

/** Who shares no read receipts has no read mark, and so never gets further than "Delivered". */
function stateWith({ readSeq, deliveredSeq }: ConversationMember, seq: number | null): keyof typeof STATES {
  if (seq === null) return "sent";
  if ((readSeq ?? 0) >= seq) return "read";
  return deliveredSeq >= seq ? "delivered" : "sent";
}

const styles = StyleSheet.create({
  sentAt: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
  list: { maxHeight: 360 },
  receiver: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.two,
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.two,
  },
  name: { flex: 1, marginLeft: Spacing.one },
});
