/*
 * Shows when a message was sent and, for each person it was meant for, whether it is sent,
 * delivered or read. The row comes from the panel state; the members come from a live query, so
 * the marks move on while the sheet is open. A member's state isn't stored per message but follows
 * from comparing the member's two marks with the message's seq. View-once messages get a list of
 * their own instead.
 */
import { ScrollView, StyleSheet } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import type { Message } from "../../db/messageQueries";
import { type ConversationMember, listMembers } from "../../db/peopleQueries";
import { msg, t } from "../../foundation/i18n";
import { isViewOnce } from "../../media-pipeline/viewOnce";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, usePanel } from "../chatControls";
import { messageTime } from "../messages/messageRows";
import { dayTime } from "./dayTime";
import { Receiver } from "./Receiver";
import { ViewOnceOpens } from "./ViewOnceOpens";

/**
 * Delivered and read share an icon and differ in tint and label. The keys are also the possible
 * results of stateWith.
 */
const STATES = {
  sent: { icon: "checkmark", label: msg("Sent"), tint: "textSecondary" },
  delivered: { icon: "checkmark-done", label: msg("Delivered"), tint: "textSecondary" },
  read: { icon: "checkmark-done", label: msg("Read"), tint: "accent" },
} as const;

/** How far a message to a group has come with each of its members. */
export function MessageInfoSheet() {
  const { panels } = useChatControls();
  // Null closes the sheet; the message drawn in it goes through useLastGiven separately.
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
            {t("Sent {value}", { value: dayTime(messageTime(message)) })}
            {message.editedAt !== null && t(" · edited")}
          </ThemedText>
          <SheetScroll>
            <ScrollView style={styles.list}>
              {isViewOnce(message.kind) ? (
                <ViewOnceOpens messageId={message.id} />
              ) : (
                <Receivers message={message} />
              )}
            </ScrollView>
          </SheetScroll>
        </>
      )}
    </BottomSheet>
  );
}

/** Exists while the sheet can be seen, and asks the database only then. */
function Receivers({ message }: { message: Message }) {
  const { id, meId } = useChatControls();
  const members = useDbQuery((db) => listMembers(db, id), [id], ["conversation_members"]);
  // Leaves out the person, whoever has left, and whoever joined later: for a message from 1000, a
  // member who joined at 1000 is listed and one who joined at 1200 isn't.
  const receivers = members.filter(
    ({ userId, leftAt, joinedAt }) => userId !== meId && leftAt === null && joinedAt <= messageTime(message),
  );
  return receivers.map((member) => {
    const { icon, label, tint } = STATES[stateWith(member, message.seq)];
    return <Receiver key={member.userId} userId={member.userId} icon={icon} tint={tint} state={t(label)} />;
  });
}

/** Who shares no read receipts has no read mark, and so never gets further than "Delivered". */
function stateWith({ readSeq, deliveredSeq }: ConversationMember, seq: number | null): keyof typeof STATES {
  // Without a seq there is nothing to compare the marks with, so it can't count as more than sent.
  if (seq === null) return "sent";
  // Read is asked first, as it outranks delivered. With seq 7, marks of read 7 give "read"; read
  // null, taken as 0, and delivered 9 give "delivered"; read 3 and delivered 6 give "sent".
  if ((readSeq ?? 0) >= seq) return "read";
  return deliveredSeq >= seq ? "delivered" : "sent";
}

const styles = StyleSheet.create({
  sentAt: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
  list: { maxHeight: 360 },
});
