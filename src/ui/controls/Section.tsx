/*
 * Puts a caption, which screen readers take as a header, above a group of content. Section joins
 * the two others: Labelled gives the caption and RowCard the card, so either can also be used
 * alone.
 */
import { Children, Fragment, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { ThemedText } from "../Text";
import { Spacing } from "../theme";
import { Card } from "./Card";
import { Divider } from "./Divider";
import { ROW_TEXT_START } from "./Row";

interface SectionProps {
  label: string;
  children: ReactNode;
}

/** A card of rows under its label. */
export function Section({ label, children }: SectionProps) {
  return (
    <Labelled label={label}>
      <RowCard>{children}</RowCard>
    </Labelled>
  );
}

/** Anything else under such a label. */
export function Labelled({ label, children }: SectionProps) {
  return (
    <View style={styles.section}>
      <ThemedText type="caption" secondary accessibilityRole="header" style={styles.label}>
        {label}
      </ThemedText>
      {children}
    </View>
  );
}

/**
 * toArray drops null, undefined and booleans, so a row left out by a condition leaves no stray
 * divider: A, false, B becomes A, divider, B. A fragment counts as one row and gets no dividers
 * inside.
 */
export function RowCard({ children }: { children: ReactNode }) {
  return (
    <Card padded={false}>
      {Children.toArray(children).map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows never change places
        <Fragment key={index}>
          {index > 0 && <Divider inset={ROW_TEXT_START} />}
          {row}
        </Fragment>
      ))}
    </Card>
  );
}

const styles = StyleSheet.create({
  section: { gap: Spacing.two },
  label: { marginLeft: Spacing.one },
});
