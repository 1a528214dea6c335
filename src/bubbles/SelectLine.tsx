/*
 * Puts a check circle beside a message and makes the whole row one checkbox. Whether it is ticked
 * comes in as `selected`; a touch merely reports the row through `onToggle`, and the owner of the
 * selection has to pass the new state back. The message is hidden from screen readers, which hear
 * its brief text as the checkbox's label instead.
 */
import type { ReactNode } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Icon } from "../ui/Icon";
import { Radius, Spacing, useTheme } from "../ui/theme";
import type { MessageRow } from "./messageRow";
import { briefText } from "./messageText";

interface SelectLineProps {
  row: MessageRow;
  selected: boolean;
  isMine: boolean;
  onToggle: (row: MessageRow) => void;
  children: ReactNode;
}

/** While messages are being selected, a touch anywhere on the row picks it; the message itself takes none. */
export function SelectLine({ row, selected, isMine, onToggle, children }: SelectLineProps) {
  const theme = useTheme();
  // Serves press and long press alike. A long press fires while the finger is still down and no
  // press follows it, so one touch toggles once.
  const toggle = () => onToggle(row);
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="checkbox"
      accessibilityState={{ checked: selected }}
      aria-checked={selected}
      accessibilityLabel={briefText(row.message)}
      onPress={toggle}
      onLongPress={toggle}
      style={[styles.line, selected && { backgroundColor: theme.accentSoft }]}
    >
      <View
        style={[
          styles.circle,
          selected
            ? { backgroundColor: theme.accent, borderColor: theme.accent }
            : { borderColor: theme.textTertiary },
        ]}
      >
        {selected && <Icon name="checkmark" size={15} color={theme.onAccent} />}
      </View>
      <View
        aria-hidden
        importantForAccessibility="no-hide-descendants"
        style={[styles.message, { alignItems: isMine ? "flex-end" : "flex-start" }]}
      >
        {children}
      </View>
    </Pressable>
  );
}

/**
 * The negative margin and the padding are equal, so the tint of a selected row reaches further out
 * while circle and message stay in line with the other rows. `pointerEvents: "none"` on the
 * message lets touches fall through to the row.
 */
const styles = StyleSheet.create({
  line: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 44,
    // Over the row's own insets, to the edges of the screen.
    marginHorizontal: -Spacing.three,
    paddingHorizontal: Spacing.three,
    userSelect: "none",
  },
  circle: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: 2,
    height: 24,
    justifyContent: "center",
    width: 24,
  },
  message: { flex: 1, pointerEvents: "none" },
});
