import { StyleSheet, View } from "react-native";
import { useTheme } from "../theme";

/** Between the rows of a card. `inset` leaves out what stands before their texts. */
export function Divider({ inset = 0 }: { inset?: number }) {
  const { border } = useTheme();
  return <View style={[styles.line, { backgroundColor: border, marginLeft: inset }]} />;
}

const styles = StyleSheet.create({ line: { height: StyleSheet.hairlineWidth } });
