import { StyleSheet } from "react-native";
import { excessText } from "../foundation/excess";
import { ThemedText } from "./Text";
import { Spacing, useTheme } from "./theme";

/** Above the button that would send a text, when that is too long: by how many letters. */
export function Excess({ count }: { count: number }) {
  const theme = useTheme();
  if (count === 0) return null;
  return (
    <ThemedText
      type="small"
      accessibilityLabel={excessText(count)}
      accessibilityLiveRegion="polite"
      style={[styles.excess, { color: theme.danger }]}
    >
      −{count}
    </ThemedText>
  );
}

const styles = StyleSheet.create({
  excess: { fontVariant: ["tabular-nums"], paddingBottom: Spacing.one, textAlign: "center" },
});
