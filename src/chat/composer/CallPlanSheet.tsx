/*
 * Plans a call and sends it into the chat as a message with a link to join. The form collects
 * title, day, time and kind, and passes a finished plan up to the sheet, which creates the link
 * first and then sends. What was entered is kept for each chat and forgotten only after a plan has
 * gone out. Because the sheet can be closed while the link is being made, the form keeps track of
 * whether it is still open and picks the place for an error by that.
 */
import { useEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { createCallLink } from "../../calls/myCallLinks";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { addDays, isoDay } from "../../foundation/rules/days";
import { callLinkUrl } from "../../links/callLink";
import type { CallKind } from "../../model/enumerations";
import { LIMITS } from "../../model/limits";
import { Button } from "../../ui/Button";
import { Segmented } from "../../ui/controls/Segmented";
import { instant } from "../../ui/dates";
import { SHEET_FORM } from "../../ui/FormParts";
import { BottomSheet } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { toast } from "../../ui/toast";
import { useAttempt } from "../../ui/useAttempt";
import { useKeptForm } from "../../ui/useKeptForm";
import { useChatControls } from "../chatControls";
import type { AttachSheetProps } from "./entries";
import { isAhead, MomentAhead, useMomentAhead } from "./MomentAhead";

const TIMES = ["08:00", "09:00", "12:00", "15:00", "18:00", "19:00", "20:00", "21:00", "22:00"];
/**
 * Chosen when the form is new. It is also one of `TIMES`, so it shows among the times on offer.
 */
const FIRST_TIME = "20:00";
const DAYS_AHEAD = 60;

interface CallPlan {
  title: string;
  at: Date;
  kind: CallKind;
}

/** Plans a call that the whole chat can join, by a link of its own. */
export function CallPlanSheet({ visible, onClose }: AttachSheetProps) {
  const { replyToId, send } = useChatControls();
  const schedule = async ({ title, at, kind }: CallPlan) => {
    // Read before the wait for the link. The person may start another answer meanwhile, and the
    // plan must still answer the message it was meant for.
    const answeredId = replyToId();
    // If this fails, it throws and nothing is sent, so no plan reaches the chat without a link.
    const { secret } = await createCallLink(title);
    const content = { type: "callplan", title, at: at.toISOString(), kind, link: callLinkUrl(secret) };
    send({ kind: "callplan", content }, answeredId);
  };
  return (
    <BottomSheet visible={visible} onClose={onClose} title={t("Schedule a call")}>
      <CallPlanForm isOpen={visible} schedule={schedule} onDone={onClose} />
    </BottomSheet>
  );
}

interface CallPlanFormProps {
  /** False while the sheet closes, which still takes taps. */
  isOpen: boolean;
  schedule: (plan: CallPlan) => Promise<void>;
  onDone: () => void;
}

function CallPlanForm({ isOpen, schedule, onDone }: CallPlanFormProps) {
  // Taken once, so the first day on offer doesn't move if the form stays open past midnight.
  const [today] = useState(() => isoDay());
  const { id } = useChatControls();
  // Starts on the next 20:00 still ahead: opened at 19:00 it suggests today, at 21:00 tomorrow.
  // The form is kept by chat id, so each chat has its own unfinished plan.
  const [form, setForm, forgetForm] = useKeptForm("callplan", id, {
    ...{ title: "", kind: "video" as CallKind },
    ...{ day: isAhead(instant(today, FIRST_TIME)) ? today : addDays(today, 1), clock: FIRST_TIME },
  });
  const { title, kind } = form;
  // Builds on the current form rather than the one last drawn, so two changes in quick succession
  // don't undo each other.
  const change = (changes: Partial<typeof form>) => setForm((current) => ({ ...current, ...changes }));
  const moment = useMomentAhead(form, change);
  const { running, error, attempt, forgetError } = useAttempt<"schedule">();
  // A running attempt sees only the `isOpen` of the render it began in. The ref tells it how
  // things stand once the link is there; unmounting counts as closed, too.
  const isThere = useRef(isOpen);
  useEffect(() => {
    isThere.current = isOpen;
    return () => {
      isThere.current = false;
    };
  }, [isOpen]);

  const take = (at: Date) =>
    attempt("schedule", async () => {
      // A tap during the closing animation would otherwise plan a call from a sheet the person has
      // just dismissed.
      if (!isOpen) return;
      try {
        // The form is forgotten only after this succeeds, so a failed attempt can be repeated
        // without typing everything again.
        await schedule({ title: title.trim(), at, kind });
        forgetForm();
        if (isThere.current) onDone();
      } catch (failure) {
        // While the sheet is open, the error goes on to `attempt`, whose `error` the title field
        // shows. With the sheet closed that field is out of sight, hence the toast.
        if (isThere.current) throw failure;
        toast(errorMessage(failure), "error"); // the person has closed the sheet meanwhile
      }
    });
  return (
    <View style={SHEET_FORM}>
      <TextField
        autoFocus
        icon="calendar-outline"
        accessibilityLabel={t("What is the call about?")}
        placeholder={t("What is the call about?")}
        maxLength={LIMITS.MAX_CALL_LINK_NAME_CHARS}
        value={title}
        onChangeText={(text) => {
          change({ title: text });
          forgetError();
        }}
        error={error}
      />
      <Segmented
        options={[
          { id: "video", label: t("Video") },
          { id: "voice", label: t("Voice") },
        ]}
        value={kind}
        onChange={(chosen) => change({ kind: chosen })}
        style={styles.kinds}
      />
      <MomentAhead
        {...{ moment, today }}
        days={DAYS_AHEAD}
        times={TIMES}
        hint={(value) => t("Starts {value}", { value })}
        problem={t("Pick a time later on")}
      />
      <Button
        icon="calendar-outline"
        title={t("Schedule call")}
        loading={running !== null}
        disabled={!moment.isAhead || title.trim() === ""}
        onPress={() => moment.take((at) => void take(at))}
      />
      <ThemedText type="small" tertiary style={styles.note}>
        {t("Everyone here gets a link to join it, and a reminder when it starts.")}
      </ThemedText>
    </View>
  );
}

const styles = StyleSheet.create({
  kinds: { margin: 0 },
  note: { textAlign: "center" },
});
