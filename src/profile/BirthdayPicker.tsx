import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { ChoiceKeys, choiceFocus } from "../platform/ChoiceKeys";
import { choiceProps } from "../ui/choice";
import { datePiece } from "../ui/datePieces";
import { EdgeScroll } from "../ui/EdgeScroll";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { useChipInView } from "../ui/useChipInView";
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
  const theme = useTheme();
  const { scrollProps, chipProps } = useChipInView(chosen ? String(chosen) : undefined);
  return (
    <ChoiceKeys>
      <EdgeScroll {...scrollProps} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.chips}>
        {Array.from({ length: count }, (_, index) => index + 1).map((value) => {
          const isChosen = value === chosen;
          return (
            <PressableScale
              key={value}
              {...choiceProps(isChosen)}
              {...choiceFocus(value === (chosen ?? 1))}
              {...chipProps(String(value))}
              haptic="selection"
              onPress={() => onChoose(value)}
              style={[styles.chip, { backgroundColor: isChosen ? theme.accent : theme.surface }]}
            >
              <ThemedText style={[styles.label, isChosen && { color: theme.onAccent }]}>
                {labelOf(value)}
              </ThemedText>
            </PressableScale>
          );
        })}
      </EdgeScroll>
    </ChoiceKeys>
  );
}

const styles = StyleSheet.create({
  column: { gap: Spacing.two },
  caption: { marginLeft: Spacing.one },
  chips: { gap: Spacing.two },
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
