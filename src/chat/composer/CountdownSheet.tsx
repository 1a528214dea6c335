import { useReducer, useState } from "react";
import { StyleSheet, View } from "react-native";
import { countdownWords } from "../../bubbles/countdown";
import { t } from "../../foundation/i18n";
import { addDays, isoDay } from "../../foundation/rules/days";
import type { CountdownContent } from "../../model/content";
import { LIMITS } from "../../model/limits";
import { ChoiceKeys, choiceFocus } from "../../platform/ChoiceKeys";
import { Button } from "../../ui/Button";
import { choiceProps } from "../../ui/choice";
import { DayStrip } from "../../ui/DayPicker";
import { instant } from "../../ui/dates";
import { EdgeScroll } from "../../ui/EdgeScroll";
import { EmojiPicture } from "../../ui/EmojiPicture";
import { PressableScale } from "../../ui/PressableScale";
import { BottomSheet } from "../../ui/Sheet";
import { TextField } from "../../ui/TextField";
import { TimeStrip } from "../../ui/TimePicker";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import { useChatControls } from "../chatControls";
import type { AttachSheetProps } from "./entries";

const EMOJI = ["⏳", "✈️", "🎂", "🎉", "🏖️", "🎄", "🎓", "💍", "🎸", "⚽️", "🍾", "🎮"];
const TIMES = ["09:00", "12:00", "15:00", "18:00", "20:00", "21:30", "23:59"];
const DAYS_AHEAD = 365;

/** Begins to count down to something that the chat looks forward to. */
export function CountdownSheet({ visible, onClose }: AttachSheetProps) {
  const { send } = useChatControls();
  const start = (content: CountdownContent) => {
    if (!visible) return; // a second tap while it closes
    send({ kind: "countdown", content });
    onClose();
  };
  return (
    <BottomSheet visible={visible} onClose={onClose} title={t("Countdown")}>
      <CountdownForm onStart={start} />
    </BottomSheet>
  );
}

/** Exists while the sheet is open, so every opening begins anew. */
function CountdownForm({ onStart }: { onStart: (content: CountdownContent) => void }) {
  const [today] = useState(() => isoDay());
  const [title, setTitle] = useState("");
  const [emoji, setEmoji] = useState(EMOJI[0]);
  const [day, setDay] = useState(addDays(today, 7));
  const [clock, setClock] = useState("18:00");
  const [, lookAgain] = useReducer((times: number) => times + 1, 0);
  useNow();
  const at = instant(day, clock);
  const isAhead = at.getTime() > Date.now();
  const start = () => {
    if (at.getTime() > Date.now())
      onStart({ type: "countdown", title: title.trim(), at: at.toISOString(), emoji });
    else lookAgain();
  };
  return (
    <View style={styles.column}>
      <TextField
        autoFocus
        icon="hourglass-outline"
        accessibilityLabel={t("What are we counting down to?")}
        placeholder={t("What are we counting down to?")}
        maxLength={LIMITS.MAX_COUNTDOWN_TITLE_CHARS}
        value={title}
        onChangeText={setTitle}
      />
      <EmojiStrip value={emoji} onChange={setEmoji} />
      <DayStrip value={day} onChange={setDay} from={today} days={DAYS_AHEAD} />
      <TimeStrip
        value={clock}
        onChange={setClock}
        times={TIMES}
        hint={
          isAhead
            ? t("Ends {value}", { value: countdownWords(at.getTime(), Date.now()) })
            : t("Pick a moment in the future")
        }
        warn={!isAhead}
      />
      <Button
        icon="timer-outline"
        title={t("Start the countdown")}
        disabled={!isAhead || title.trim() === ""}
        onPress={start}
      />
    </View>
  );
}

function EmojiStrip({ value, onChange }: { value: string; onChange: (emoji: string) => void }) {
  const theme = useTheme();
  return (
    <ChoiceKeys>
      <EdgeScroll keyboardShouldPersistTaps="handled" contentContainerStyle={styles.strip}>
        {EMOJI.map((emoji) => {
          const isChosen = emoji === value;
          return (
            <PressableScale
              key={emoji}
              {...choiceProps(isChosen)}
              {...choiceFocus(isChosen)}
              accessibilityLabel={emoji}
              haptic="selection"
              onPress={() => onChange(emoji)}
              style={[
                styles.emoji,
                isChosen
                  ? { backgroundColor: theme.accentSoft, borderColor: theme.accent }
                  : { backgroundColor: theme.surface, borderColor: theme.surface },
              ]}
            >
              <EmojiPicture emoji={emoji} size={22} />
            </PressableScale>
          );
        })}
      </EdgeScroll>
    </ChoiceKeys>
  );
}

const styles = StyleSheet.create({
  column: {
    gap: Spacing.three,
    paddingBottom: Spacing.three, // for the glow of the button
    paddingHorizontal: Spacing.four,
    paddingTop: Spacing.two,
  },
  strip: { gap: Spacing.two },
  emoji: {
    alignItems: "center",
    borderRadius: Radius.md,
    borderWidth: 1.5,
    height: 46,
    justifyContent: "center",
    width: 46,
  },
});
