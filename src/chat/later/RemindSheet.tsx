/*
 * Lets a person pick a time and sets a reminder on the phone for one message. The sheet opens when
 * a row is put into the panels store as remindRow, and closing sets that back to null. The form
 * shows the message, takes the time from WhenPicker, makes sure notifications are allowed and only
 * then schedules. A failure stays visible in the form, while success shows a toast and closes the
 * sheet.
 */
import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { db } from "../../db/connection";
import type { Message } from "../../db/messageQueries";
import { errorMessage } from "../../foundation/errorMessage";
import { msg, t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { previewText } from "../../model/contentRules";
import { scheduleMessageReminder } from "../../notifications/reminders/messageReminders";
import { firstNameOf } from "../../people/names";
import { notifications } from "../../platform/notifications";
import { whenPhrase } from "../../ui/dates";
import { askIfNeeded } from "../../ui/prompts";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, useChatFacts, usePanel } from "../chatControls";
import { QuotedMessage } from "./QuotedMessage";
import { WhenPicker } from "./WhenPicker";

/**
 * Labels are only marked for translation here and go through t when the form renders, so they
 * follow the language of that moment.
 */
const SOON = [
  { minutes: 20, label: msg("In 20 minutes") },
  { minutes: 60, label: msg("In an hour") },
  { minutes: 180, label: msg("In 3 hours") },
];

/** Has the phone remind its owner of a message. */
export function RemindSheet() {
  const { panels } = useChatControls();
  const remindRow = usePanel((state) => state.remindRow);
  // Visibility follows remindRow itself, but the content goes through useLastGiven, so the form
  // needn't disappear at the moment the row is cleared.
  const message = useLastGiven(remindRow)?.message;
  const close = () => panels.setState({ remindRow: null });
  return (
    <BottomSheet ownScroll visible={remindRow !== null} onClose={close} title={t("Remind me")}>
      {message && <RemindForm key={message.id} message={message} onDone={close} />}
    </BottomSheet>
  );
}

/**
 * Keyed by message id above, so the busy state and the problem of one message don't carry over to
 * another.
 */
function RemindForm({ message, onDone }: { message: Message; onDone: () => void }) {
  const { meId } = useChatControls();
  const { title } = useChatFacts();
  const [isBusy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);

  const remind = async (at: Date) => {
    setBusy(true);
    setProblem(null);
    try {
      // The finally block runs after this return too, so the picker is usable again and the person
      // can retry once notifications are allowed.
      if (!(await isAllowed())) return setProblem(t("Allow notifications to get reminders"));
      const { id: messageId, conversationId } = message;
      const isLocked = usePrefsStore.getState().lockedChats.includes(conversationId);
      // A locked chat never gets a preview. Otherwise only an explicit false turns it off: a
      // missing account or an unset preference counts as yes.
      const previews = !isLocked && useAuthStore.getState().me?.pushPreviews !== false;
      const reminder = { to: meId, at: at.getTime(), chatTitle: title, previews, conversationId, messageId };
      await scheduleMessageReminder(reminder);
      toast(t("I'll remind you {value}", { value: whenPhrase(at, new Date()) }), "success");
      onDone();
    } catch (error) {
      setProblem(errorMessage(error));
    } finally {
      setBusy(false);
    }
  };
  return (
    <SheetScroll>
      <ScrollView>
        <View style={styles.message}>
          <QuotedMessage text={previewOf(message, meId)} lines={2} problem={problem} />
        </View>
        <WhenPicker
          soon={SOON.map(({ minutes, label }) => ({ minutes, label: t(label) }))}
          busy={isBusy}
          confirmLabel={t("Remind me")}
          onPick={(at) => void remind(at)}
        />
      </ScrollView>
    </SheetScroll>
  );
}

async function isAllowed(): Promise<boolean> {
  const { permission, askPermission } = notifications;
  // No answer at all counts as not granted.
  const read = async (ask: typeof permission) => (await ask()) ?? { granted: false };
  return (
    await askIfNeeded(
      () => read(permission),
      () => read(askPermission),
    )
  ).granted;
}

/**
 * The person's own message reads "You: …", another's begins with the sender's first name.
 */
function previewOf({ senderId, kind, content }: Message, meId: string): string {
  const who = senderId === meId ? t("You") : firstNameOf(db, senderId);
  return `${who}: ${previewText(kind, content, t)}`;
}

const styles = StyleSheet.create({
  message: { gap: Spacing.two, paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
});
