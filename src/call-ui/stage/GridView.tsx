import { Fragment, type ReactNode } from "react";
import { type DimensionValue, ScrollView, StyleSheet, View } from "react-native";
import { Spacing } from "../../ui/theme";
import { gridColumns, rowsOf } from "./layoutRules";
import type { CallTile } from "./scene";

interface GridViewProps {
  cells: readonly CallTile[];
  landscape: boolean;
  /** More than fit with a face and a name each. */
  crowded: boolean;
  /** Is told how wide it may be at most: in a short last row, tiles keep the width of a column. */
  render: (cell: CallTile, maxWidth: DimensionValue) => ReactNode;
}

export function GridView({ cells, landscape, crowded, render }: GridViewProps) {
  const columns = gridColumns(cells.length, landscape);
  return (
    <ScrollView showsVerticalScrollIndicator={false} contentContainerStyle={styles.grid}>
      {rowsOf(cells, columns).map((row) => (
        <View key={row[0]!.userId} style={[styles.row, crowded && styles.crowded]}>
          {row.map((cell) => (
            <Fragment key={cell.userId}>{render(cell, `${100 / columns}%`)}</Fragment>
          ))}
        </View>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  grid: { flexGrow: 1, gap: Spacing.two },
  row: { flexBasis: 0, flexDirection: "row", flexGrow: 1, gap: Spacing.two, justifyContent: "center" },
  crowded: { minHeight: 98 },
});
