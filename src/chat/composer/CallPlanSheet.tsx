import { useReducer, useState } from "react";
import { StyleSheet, View } from "react-native";
import { countdownWords } from "../../bubbles/countdown";
import { createCallLink } from "../../calls/myCallLinks";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { addDays, isoDay } from "../../foundation/rules/days";
import { callLinkUrl } from "../../links/callLink";
import type { CallKind } from "../../model/enumerations";
import { LIMITS } from "../../model/limits";
import { Button } from "../../ui/Button";
import { Segmented } from "../../ui/controls/Segmented";
import { DayStrip } from "../../ui/DayPicker";
import { instant } from "../../ui/dates";
import { BottomSheet } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { TimeStrip } from "../../ui/TimePicker";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useNow } from "../../ui/useNow";
import { useChatControls } from "../chatControls";
import type { AttachSheetProps } from "./entries";

const TIMES = ["08:00", "09:00", "12:00", "15:00", "18:00", "19:00", "20:00", "21:00", "22:00"];
const FIRST_TIME = "20:00";
const DAYS_AHEAD = 60;

interface CallPlan {
  title: string;
  at: Date;
  kind: CallKind;
}

/** Plans a call that the whole chat can join, by a link of its own. */
export function CallPlanSheet({ visible, onClose }: AttachSheetProps) {
  const { send } = useChatControls();
  const schedule = async ({ title, at, kind }: CallPlan) => {
    if (!visible) return; // a second tap while it closes
    onClose();
    try {
      const { secret } = await createCallLink(title);
      const content = { type: "callplan", title, at: at.toISOString(), kind, link: callLinkUrl(secret) };
      send({ kind: "callplan", content });
    } catch (error) {
      toast(errorMessage(error), "error");
    }
  };
  return (
    <BottomSheet visible={visible} onClose={onClose} title={t("Schedule a call")}>
      <CallPlanForm onSchedule={(plan) => void schedule(plan)} />
    </BottomSheet>
  );
}

/** Exists while the sheet is open, so every opening begins anew. */
function CallPlanForm({ onSchedule }: { onSchedule: (plan: CallPlan) => void }) {
  const [today] = useState(() => isoDay());
  const [title, setTitle] = useState("");
  const [kind, setKind] = useState<CallKind>("video");
  const [day, setDay] = useState(() => (isAhead(instant(today, FIRST_TIME)) ? today : addDays(today, 1)));
  const [clock, setClock] = useState(FIRST_TIME);
  const [, lookAgain] = useReducer((times: number) => times + 1, 0);
  useNow();
  const at = instant(day, clock);
  const schedule = () => {
    if (isAhead(at)) onSchedule({ title: title.trim(), at, kind });
    else lookAgain();
  };
  return (
    <View style={styles.column}>
      <TextField
        autoFocus
        icon="calendar-outline"
        accessibilityLabel={t("What is the call about?")}
        placeholder={t("What is the call about?")}
        maxLength={LIMITS.MAX_CALL_LINK_NAME_CHARS}
        value={title}
        onChangeText={setTitle}
      />
      <Segmented
        options={[
          { id: "video", label: t("Video") },
          { id: "voice", label: t("Voice") },
        ]}
        value={kind}
        onChange={setKind}
        style={styles.kinds}
      />
      <DayStrip value={day} onChange={setDay} from={today} days={DAYS_AHEAD} />
      <TimeStrip
        value={clock}
        onChange={setClock}
        times={TIMES}
        hint={
          isAhead(at)
            ? t("Starts {value}", { value: countdownWords(at.getTime(), Date.now()) })
            : t("Pick a time later on")
        }
        warn={!isAhead(at)}
      />
      <Button
        icon="calendar-outline"
        title={t("Schedule call")}
        disabled={!isAhead(at) || title.trim() === ""}
        onPress={schedule}
      />
      <ThemedText type="small" tertiary style={styles.note}>
        {t("Everyone here gets a link to join it, and a reminder when it starts.")}
      </ThemedText>
    </View>
  );
}

function isAhead(at: Date): boolean {
  return at.getTime() > Date.now();
}

const styles = StyleSheet.create({
  column: {
    gap: Spacing.three,
    paddingBottom: Spacing.three, // for the glow of the button
    paddingHorizontal: Spacing.four,
    paddingTop: Spacing.two,
  },
  kinds: { margin: 0 },
  note: { textAlign: "center" },
});
