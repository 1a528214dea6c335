import { Fragment, type ReactNode } from "react";
import { type DimensionValue, StyleSheet, View } from "react-native";
import { Spacing } from "../../ui/theme";
import { gridColumns, rowsOf } from "./layoutRules";
import type { CallTile } from "./scene";

interface GridViewProps {
  cells: readonly CallTile[];
  landscape: boolean;
  /** Is told how wide it may be at most: in a short last row, tiles keep the width of a column. */
  render: (cell: CallTile, maxWidth: DimensionValue) => ReactNode;
}

export function GridView({ cells, landscape, render }: GridViewProps) {
  const columns = gridColumns(cells.length, landscape);
  return (
    <View style={styles.grid}>
      {rowsOf(cells, columns).map((row) => (
        <View key={row[0]!.userId} style={styles.row}>
          {row.map((cell) => (
            <Fragment key={cell.userId}>{render(cell, `${100 / columns}%`)}</Fragment>
          ))}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  grid: { flex: 1, gap: Spacing.two },
  row: { flex: 1, flexDirection: "row", gap: Spacing.two, justifyContent: "center" },
});
