/*
 * Lets the user set up a countdown and sends it into the chat as a message. The form keeps title,
 * emoji, day and clock together in one object held by `useKeptForm`; `useMomentAhead` reads the
 * day and clock from it and writes them back through the same `change`. The button asks the moment
 * for a `Date`, the form turns it into content, and the sheet sends that and closes.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { addDays, isoDay } from "../../foundation/rules/days";
import type { CountdownContent } from "../../model/content";
import { LIMITS } from "../../model/limits";
import { Button } from "../../ui/Button";
import { ChoiceStrip } from "../../ui/ChoiceStrip";
import { EmojiPicture } from "../../ui/EmojiPicture";
import { SHEET_FORM } from "../../ui/FormParts";
import { BottomSheet } from "../../ui/Sheet";
import { TextField } from "../../ui/TextField";
import { Radius } from "../../ui/theme";
import { useKeptForm } from "../../ui/useKeptForm";
import { useChatControls } from "../chatControls";
import type { AttachSheetProps } from "./entries";
import { MomentAhead, useMomentAhead } from "./MomentAhead";

/**
 * The first is the one chosen at the start.
 */
const EMOJI = ["⏳", "✈️", "🎂", "🎉", "🏖️", "🎄", "🎓", "💍", "🎸", "⚽️", "🍾", "🎮"];
const TIMES = ["09:00", "12:00", "15:00", "18:00", "20:00", "21:30", "23:59"];
/**
 * Passed to `MomentAhead` as its number of days.
 */
const DAYS_AHEAD = 365;

/** Begins to count down to something that the chat looks forward to. */
export function CountdownSheet({ visible, onClose }: AttachSheetProps) {
  const { send } = useChatControls();
  // The sheet can still be pressed while it slides away, hence the check of `visible`: without it
  // a quick second tap would send the countdown twice.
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

function CountdownForm({ onStart }: { onStart: (content: CountdownContent) => void }) {
  // Worked out once when the form appears, so that passing midnight with the form open does not
  // shift the days under the user's hand.
  const [today] = useState(() => isoDay());
  const { id } = useChatControls();
  // Kept under the form's name and the chat's id, so chats do not share a form. The starting day
  // is a week ahead: opened on the 1st, it proposes the 8th at 18:00.
  const [form, setForm, forgetForm] = useKeptForm("countdown", id, {
    ...{ title: "", emoji: EMOJI[0] },
    ...{ day: addDays(today, 7), clock: "18:00" },
  });
  const { title, emoji } = form;
  // Merges into the current form, not the one from the last draw, so two changes made in quick
  // succession do not undo each other.
  const change = (changes: Partial<typeof form>) => setForm((current) => ({ ...current, ...changes }));
  const moment = useMomentAhead(form, change);
  // The kept form is dropped first, so what has been sent does not wait there for the next
  // countdown. `toISOString` writes the moment in UTC: 18:00 at two hours ahead of UTC becomes
  // 16:00Z, and readers in other time zones count down to the same instant.
  const start = (at: Date) => {
    forgetForm();
    onStart({ type: "countdown", title: title.trim(), at: at.toISOString(), emoji });
  };
  // The button needs a moment that lies ahead and a title that is more than spaces, by the same
  // trimming that is applied on sending.
  return (
    <View style={SHEET_FORM}>
      <TextField
        autoFocus
        icon="hourglass-outline"
        accessibilityLabel={t("What are we counting down to?")}
        placeholder={t("What are we counting down to?")}
        maxLength={LIMITS.MAX_COUNTDOWN_TITLE_CHARS}
        value={title}
        onChangeText={(typed) => change({ title: typed })}
      />
      <EmojiStrip value={emoji} onChange={(chosen) => change({ emoji: chosen })} />
      <MomentAhead
        {...{ moment, today }}
        days={DAYS_AHEAD}
        times={TIMES}
        hint={(value) => t("Ends {value}", { value })}
        problem={t("Pick a moment in the future")}
      />
      <Button
        icon="timer-outline"
        title={t("Start the countdown")}
        disabled={!moment.isAhead || title.trim() === ""}
        onPress={() => moment.take(start)}
      />
    </View>
  );
}

/**
 * Both looks set a border colour, and the unchosen one uses its own background for it. The border
 * is thus there at all times, and choosing an emoji does not change its size.
 */
function EmojiStrip({ value, onChange }: { value: string; onChange: (emoji: string) => void }) {
  return (
    <ChoiceStrip
      values={EMOJI}
      value={value}
      onChange={onChange}
      labelOf={(emoji) => emoji}
      lookOf={(isChosen, { accent, accentSoft, surface }) => [
        styles.emoji,
        isChosen
          ? { backgroundColor: accentSoft, borderColor: accent }
          : { backgroundColor: surface, borderColor: surface },
      ]}
      draw={(emoji) => <EmojiPicture emoji={emoji} size={22} />}
    />
  );
}

const styles = StyleSheet.create({
  emoji: {
    alignItems: "center",
    borderRadius: Radius.md,
    borderWidth: 1.5,
    height: 46,
    justifyContent: "center",
    width: 46,
  },
});
