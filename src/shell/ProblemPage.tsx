import type { ReactNode } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { ThemedText, ThemedView } from "../ui/Text";
import { Spacing } from "../ui/theme";

interface ProblemPageProps {
  title: string;
  reason: string;
  /** The ways out. */
  children: ReactNode;
}

/** In place of the whole app. */
export function ProblemPage({ title, reason, children }: ProblemPageProps) {
  const { top, bottom } = useSafeAreaInsets();
  return (
    <ThemedView style={{ flex: 1, paddingBottom: bottom, paddingTop: top }}>
      <ScrollView contentContainerStyle={styles.page}>
        <ThemedText type="heading" accessibilityRole="header" style={styles.words}>
          {title}
        </ThemedText>
        <ThemedText secondary style={styles.words}>
          {reason}
        </ThemedText>
        {children}
      </ScrollView>
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  page: {
    alignItems: "center",
    flexGrow: 1,
    gap: Spacing.three,
    justifyContent: "center",
    padding: Spacing.four,
  },
  words: { alignSelf: "stretch", textAlign: "center" }, // addresses in it are longer than a line
});
