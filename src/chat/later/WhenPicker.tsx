/*
 * Lets a person choose a moment to come and hands it to onPick as a Date. The ready-made choices
 * are worked out from the time at which the picker mounted, and the last row switches to a step
 * with a strip of days and a strip of times. Nothing here leads back from that step. Whether a
 * moment is still ahead is checked at render, not at the press.
 */
import { useState } from "react";
import { ActivityIndicator, View } from "react-native";
import { t } from "../../foundation/i18n";
import { addDays, isoDay } from "../../foundation/rules/days";
import { Button } from "../../ui/Button";
import { DayStrip } from "../../ui/DayStrip";
import { dayAndTime, instant, type LaterPreset, laterChoices, whenLabel } from "../../ui/dates";
import { SHEET_FORM } from "../../ui/FormParts";
import { Icon } from "../../ui/Icon";
import { SheetRow } from "../../ui/Sheet";
import { SheetStep } from "../../ui/SheetStep";
import { ThemedText } from "../../ui/Text";
import { TimeStrip } from "../../ui/TimeStrip";
import { useTheme } from "../../ui/theme";
import { useNow } from "../../ui/useNow";

interface WhenPickerProps {
  /** Offered before the choices of the day. */
  soon: LaterPreset[];
  busy: boolean;
  /** What the button says that takes a day and time. */
  confirmLabel: string;
  onPick: (at: Date) => void;
}

/**
 * "09:00" is also where the clock of DayAndTime starts; without it here, that step would open on a
 * time its strip was not given.
 */
const TIMES = ["08:00", "09:00", "12:00", "15:00", "18:00", "20:00", "22:00"];
const DAYS_AHEAD = 365;
/** A moment that is nearly here would be past when the service reads it. */
const LEAST_LEAD_MS = 60_000;

/** A moment to come: a few that people often mean, or any day and time. */
export function WhenPicker({ soon, busy, confirmLabel, onPick }: WhenPickerProps) {
  const theme = useTheme();
  // Kept from mount, so that the choices and the first day of the strip hold still while the sheet
  // is open. Only the checks against Date.now() move on.
  const [now] = useState(() => new Date());
  useNow();
  const [isCustom, setCustom] = useState(false);
  // Stands after the hooks, whose number and order must be the same in each render.
  if (isCustom) return <DayAndTime {...{ now, busy, confirmLabel, onPick }} />;

  return (
    <View>
      {laterChoices(now, soon).map(({ key, label, at }) => (
        <SheetRow
          key={key}
          icon={<Icon name="time-outline" size={22} color={theme.textSecondary} />}
          label={label}
          trailing={
            <ThemedText type="small" secondary>
              {dayAndTime(at)}
            </ThemedText>
          }
          // The sheet may have stood open for longer than that.
          disabled={busy || at.getTime() <= Date.now()}
          onPress={() => onPick(at)}
        />
      ))}
      <SheetRow
        icon={<Icon name="calendar-outline" size={22} color={theme.accent} />}
        label={t("Pick a day and time")}
        trailing={busy && <ActivityIndicator size="small" color={theme.accent} />}
        disabled={busy}
        onPress={() => setCustom(true)}
      />
    </View>
  );
}

function DayAndTime({ now, busy, confirmLabel, onPick }: Omit<WhenPickerProps, "soon"> & { now: Date }) {
  const today = isoDay(now);
  // Tomorrow at 09:00 is still ahead however late it is: at 22:30 every time on today's strip is
  // past.
  const [day, setDay] = useState(addDays(today, 1));
  const [clock, setClock] = useState("09:00");
  const at = instant(day, clock);
  // Past times of today can be picked on the strips and are turned away here. With today's 12:00
  // chosen, 11:58:59 leaves 61 seconds and passes, while 11:59:00 leaves exactly 60 and does not.
  const isAhead = at.getTime() - Date.now() > LEAST_LEAD_MS;
  return (
    <SheetStep style={SHEET_FORM}>
      <DayStrip value={day} onChange={setDay} from={today} days={DAYS_AHEAD} />
      <TimeStrip value={clock} onChange={setClock} times={TIMES} />
      <Button
        icon="time"
        title={isAhead ? `${confirmLabel} · ${whenLabel(at, now)}` : t("Pick a time ahead")}
        disabled={!isAhead}
        loading={busy}
        onPress={() => onPick(at)}
      />
    </SheetStep>
  );
}
