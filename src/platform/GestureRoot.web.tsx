import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";

/** Gestures find their way through a page without it. */
export function GestureRoot({ children }: { children: ReactNode }) {
  return <View style={styles.fill}>{children}</View>;
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
