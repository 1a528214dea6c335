/*
 * Lists the choices as rows in a bottom sheet and marks the current one. Whether the sheet is open
 * and which value is current both belong to the caller, who is told of taps through onClose and
 * onChange.
 */
import { ScrollView, StyleSheet } from "react-native";
import { Icon, type IconName } from "./Icon";
import { BottomSheet, SheetRow, SheetScroll } from "./Sheet";
import { ThemedText } from "./Text";
import { Spacing, useTheme } from "./theme";

interface ChoiceSheetProps<Value> {
  visible: boolean;
  title: string;
  /** Above the choices. */
  note?: string;
  /**
   * Labels are the React keys, so no two may be alike. Values are compared with ===, so objects
   * must be the same instances as current.
   */
  choices: readonly { value: Value; label: string; icon: IconName }[];
  current: Value;
  /** Only for another value than the current one. */
  onChange: (value: Value) => void;
  onClose: () => void;
}

/** One of a few values, with a check mark at the current one. */
export function ChoiceSheet<Value>({
  visible,
  title,
  note,
  choices,
  current,
  onChange,
  onClose,
}: ChoiceSheetProps<Value>) {
  const theme = useTheme();
  return (
    <BottomSheet ownScroll visible={visible} title={title} onClose={onClose}>
      <SheetScroll>
        <ScrollView>
          {note && (
            <ThemedText type="small" secondary style={styles.note}>
              {note}
            </ThemedText>
          )}
          {choices.map(({ value, label, icon }) => (
            <SheetRow
              key={label}
              icon={<Icon name={icon} size={22} color={theme.accent} />}
              label={label}
              trailing={value === current && <Icon name="checkmark" size={20} color={theme.accent} />}
              onPress={() => {
                // Closing comes first and happens on every tap. Tapping the current choice
                // therefore just closes the sheet and reports nothing.
                onClose();
                if (value !== current) onChange(value);
              }}
            />
          ))}
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({ note: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.four } });
