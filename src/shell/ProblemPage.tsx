import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import { ThemedText, ThemedView } from "../ui/Text";
import { Spacing } from "../ui/theme";

interface ProblemPageProps {
  title: string;
  problem: Error;
  /** The ways out. */
  children: ReactNode;
}

/** In place of the whole app. */
export function ProblemPage({ title, problem, children }: ProblemPageProps) {
  return (
    <ThemedView style={styles.page}>
      <ThemedText type="heading" accessibilityRole="header">
        {title}
      </ThemedText>
      <ThemedText secondary style={styles.message}>
        {problem.message}
      </ThemedText>
      {children}
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  page: {
    alignItems: "center",
    flex: 1,
    gap: Spacing.three,
    justifyContent: "center",
    padding: Spacing.four,
  },
  message: { alignSelf: "stretch", textAlign: "center" }, // addresses in it are longer than a line
});
