import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { ChoiceStrip } from "../ui/ChoiceStrip";
import { datePiece } from "../ui/datePieces";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { daysInMonth, type ProfileForm, withMonth } from "./profileForm";

interface BirthdayPickerProps {
  form: ProfileForm;
  onChange: (form: ProfileForm) => void;
}

/** Month and day; nobody is asked for their age. */
export function BirthdayPicker({ form, onChange }: BirthdayPickerProps) {
  const { month, day } = form;
  const isComplete = month !== null && day !== null;
  return (
    <View style={styles.column}>
      <ThemedText type="caption" secondary accessibilityRole="header" style={styles.caption}>
        {t("BIRTHDAY ") + (isComplete ? "" : t("· FRIENDS GET A REMINDER"))}
      </ThemedText>
      <Chips
        count={12}
        chosen={month}
        labelOf={(value) => datePiece("shortMonth", new Date(2000, value - 1))}
        onChoose={(value) => onChange(withMonth(form, value))}
      />
      {month !== null && (
        <Chips
          count={daysInMonth(month)}
          chosen={day}
          labelOf={String}
          onChoose={(value) => onChange({ ...form, day: value })}
        />
      )}
    </View>
  );
}

interface ChipsProps {
  /** They stand for 1 to this. */
  count: number;
  chosen: number | null;
  labelOf: (value: number) => string;
  onChoose: (value: number) => void;
}

function Chips({ count, chosen, labelOf, onChoose }: ChipsProps) {
  const { onAccent } = useTheme();
  return (
    <ChoiceStrip
      values={Array.from({ length: count }, (_, index) => String(index + 1))}
      value={chosen === null ? null : String(chosen)}
      onChange={(value) => onChoose(Number(value))}
      labelOf={(value) => labelOf(Number(value))}
      lookOf={(isChosen, { accent, surface }) => [
        styles.chip,
        { backgroundColor: isChosen ? accent : surface },
      ]}
      draw={(value, isChosen) => (
        <ThemedText style={[styles.label, isChosen && { color: onAccent }]}>
          {labelOf(Number(value))}
        </ThemedText>
      )}
    />
  );
}

const styles = StyleSheet.create({
  column: { gap: Spacing.two },
  caption: { marginLeft: Spacing.one },
  chip: {
    alignItems: "center",
    borderRadius: Radius.pill,
    justifyContent: "center",
    minHeight: 44,
    minWidth: 44,
    paddingHorizontal: 14,
  },
  label: { fontFamily: Fonts.medium, fontSize: 15 },
});
