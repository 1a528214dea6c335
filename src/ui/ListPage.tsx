import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { NavigationBarScrim } from "./NavigationBarScrim";
import { ThemedView } from "./Text";
import { useDesktop } from "./useDesktop";

/** As wide as other pages are on a computer's screen. */
export const COLUMN_WIDTH = 640;

/** The frame of a page that is one long list, which scrolls on under the phone's navigation. A header stands above. */
export function ListPage({ children }: { children: ReactNode }) {
  return (
    <ThemedView style={styles.fill}>
      <View style={[styles.fill, useDesktop() && styles.wide]}>{children}</View>
      <NavigationBarScrim />
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  wide: { alignSelf: "center", maxWidth: COLUMN_WIDTH, width: "100%" },
});
