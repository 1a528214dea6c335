import { StyleSheet, View, type ViewProps } from "react-native";
import { Radius } from "../ui/theme";
import { useShade } from "./slideColors";

/** For smaller words, which would be hard to read on the bare gradient. */
export function Panel({ style, ...view }: ViewProps) {
  const shade = useShade();
  return <View {...view} style={[styles.panel, { backgroundColor: `${shade}99` }, style]} />;
}

const styles = StyleSheet.create({
  panel: {
    borderColor: "rgba(255,255,255,0.2)",
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
  },
});
