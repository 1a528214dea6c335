/*
 * Takes a time for a text that the service will send later, or a new time for one already
 * scheduled. The target decides which: "new" gives an editable field, "move" a quote of the text
 * that can't be changed. The form checks the text, calls the service and reports back through
 * onClose, whose flag tells success from dismissal. While a call is running, the sheet can't be
 * dismissed.
 */
import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { db } from "../../db/connection";
import { errorMessage } from "../../foundation/errorMessage";
import { excessOf, excessText } from "../../foundation/excess";
import { msg, t } from "../../foundation/i18n";
import { refreshScheduled, rescheduleMessage, scheduleText } from "../../sync/outgoing/scheduled";
import { sendErrorIn } from "../../sync/send";
import { whenPhrase } from "../../ui/dates";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useLastGiven } from "../../ui/useLastGiven";
import { type ScheduleTarget, useChatControls } from "../chatControls";
import { outgoingMentions } from "../composer/Writing";
import { QuotedMessage } from "./QuotedMessage";
import { WhenPicker } from "./WhenPicker";

interface ScheduleSheetProps {
  /** Open while there is one. */
  target: ScheduleTarget | null;
  conversationId: string;
  /**
   * True once the service has accepted, false when the person dismisses the sheet.
   */
  onClose: (isDone: boolean) => void;
}

const SOON = [
  { minutes: 60, label: msg("In an hour") },
  { minutes: 180, label: msg("In 3 hours") },
];

/** Has the service send a text at a later time, or changes that time. */
export function ScheduleSheet({ target, conversationId, onClose }: ScheduleSheetProps) {
  const shown = useLastGiven(target);
  // Kept here and not in the form, because the sheet's own onClose has to know about a running
  // call.
  const [isBusy, setBusy] = useState(false);
  return (
    <BottomSheet
      ownScroll
      visible={target !== null}
      // Whoever wrote the text has to learn how it ended, or it would be sent twice.
      onClose={() => !isBusy && onClose(false)}
      title={shown?.mode === "move" ? t("Change the time") : t("Send later")}
    >
      {shown && (
        <ScheduleForm
          target={shown}
          conversationId={conversationId}
          isBusy={isBusy}
          setBusy={setBusy}
          onDone={() => onClose(true)}
        />
      )}
    </BottomSheet>
  );
}

interface ScheduleFormProps {
  target: ScheduleTarget;
  conversationId: string;
  isBusy: boolean;
  setBusy: (isBusy: boolean) => void;
  onDone: () => void;
}

/** Exists while the sheet is open, so every opening begins with the text it is for. */
function ScheduleForm({ target, conversationId, isBusy, setBusy, onDone }: ScheduleFormProps) {
  const { meId } = useChatControls();
  const [text, setText] = useState(target.text);
  // Shown here: toasts pass behind an open sheet.
  const [problem, setProblem] = useState<string | null>(null);

  const schedule = async (at: Date) => {
    // The length is measured on the text as typed, while the trimmed text is what counts as
    // written and is sent. Three spaces give an empty string and "Write the message first"; too
    // long a text is reported as such. The null in between clears the problem of an earlier try.
    const written = text.trim();
    const excess = excessOf(text);
    setProblem(excess > 0 ? excessText(excess) : written ? null : t("Write the message first"));
    if (!written || excess > 0) return;
    // Set only after the checks, so a refused text leaves the sheet free to be closed.
    setBusy(true);
    try {
      // Moving passes on just the id and the time; the text stays as it was scheduled.
      await (target.mode === "move" ? rescheduleMessage(target.id, at) : scheduleNew(target, written, at));
      toast(t("Will send {value}", { value: whenPhrase(at, new Date()) }), "success");
      // Goes straight to onClose(true) past the busy guard, which would still hold it back here.
      onDone();
    } catch (error) {
      setProblem(errorMessage(error));
      // The answer alone may have been lost: then the message shows in the chat's list of them.
      refreshScheduled().catch(() => {});
    } finally {
      setBusy(false);
    }
  };
  // Defined below its use, which works because schedule runs on a press, when the render has long
  // reached this line.
  const scheduleNew = async (
    { id, mentions, replyToId }: Extract<ScheduleTarget, { mode: "new" }>,
    written: string,
    sendAt: Date,
  ) => {
    // What stood in the way when the sheet opened was asked about then.
    const problem = sendErrorIn(db, conversationId, meId);
    // Thrown so that it lands in the catch of schedule and shows in the form like a failed call.
    if (problem) throw problem;
    // Mentions are worked out from the trimmed text, the same string that is sent, so the two
    // agree.
    await scheduleText({
      ...{ id, conversationId, text: written, replyToId, sendAt },
      mentions: outgoingMentions(written, mentions),
    });
  };

  return (
    <SheetScroll>
      <ScrollView keyboardShouldPersistTaps="handled">
        <View style={styles.message}>
          {target.mode === "new" ? (
            <TextField
              multiline
              accessibilityLabel={t("Message")}
              placeholder={t("Message")}
              value={text}
              onChangeText={(changed) => {
                setText(changed);
                // The owner of the target hears of every change, untrimmed, so the typed text
                // isn't held by this form alone.
                target.onWrite(changed);
              }}
              error={problem}
              style={styles.input}
            />
          ) : (
            <QuotedMessage text={text} lines={3} problem={problem} />
          )}
          <ThemedText type="small" secondary>
            {t("It goes out at that time even if your phone is off.")}
          </ThemedText>
        </View>
        <WhenPicker
          soon={SOON.map(({ minutes, label }) => ({ minutes, label: t(label) }))}
          busy={isBusy}
          confirmLabel={t("Send")}
          onPick={(at) => void schedule(at)}
        />
      </ScrollView>
    </SheetScroll>
  );
}

const styles = StyleSheet.create({
  message: { gap: Spacing.two, paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
  input: { maxHeight: 120 },
});
