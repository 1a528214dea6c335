import { LegendList } from "@legendapp/list/react-native";
import { type ReactElement, useMemo } from "react";
import { StyleSheet } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { RowKeys, RowsEntry } from "../../platform/RowKeys";
import { ILLUSTRATIONS } from "../../ui/art";
import { EmptyState } from "../../ui/EmptyState";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { byMonth, type MonthEntry } from "./byMonth";

interface MonthListProps<Item> {
  /** Newest first. */
  items: readonly Item[];
  perRow?: number;
  /** Tells apart what one message holds. */
  nameOf: (item: Item) => string | number;
  drawRow: (items: Item[]) => ReactElement;
  /** Where all rows have the same: the list then needs to measure none. */
  rowHeight?: number;
  empty: { title: string; text: string };
}

/** Rows under the names of their months. */
export function MonthList<Item extends { at: number; messageId: string }>({
  items,
  perRow = 1,
  nameOf,
  drawRow,
  rowHeight,
  empty,
}: MonthListProps<Item>) {
  const { bottom } = useSafeAreaInsets();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same names for the same items
  const entries = useMemo(
    () => byMonth(items, perRow, (item) => `${item.messageId}-${nameOf(item)}`),
    [items, perRow],
  );
  return (
    <RowKeys style={styles.fill}>
      <LegendList
        data={entries}
        keyExtractor={({ key }: MonthEntry<Item>) => key}
        getItemType={typeOf}
        renderItem={({ item }: { item: MonthEntry<Item> }) =>
          "month" in item ? <MonthHeading month={item.month} /> : drawRow(item.items)
        }
        estimatedItemSize={64}
        getFixedItemSize={(_entry, _index, type) => (type === "row" ? rowHeight : undefined)}
        recycleItems
        style={styles.fill}
        contentContainerStyle={{ paddingBottom: bottom + Spacing.six }}
        ListHeaderComponent={entries.length > 0 ? <RowsEntry /> : null}
        ListEmptyComponent={<EmptyState illustration={ILLUSTRATIONS.files} {...empty} />}
      />
    </RowKeys>
  );
}

function MonthHeading({ month }: { month: string }) {
  return (
    <ThemedText type="caption" secondary accessibilityRole="header" style={styles.month}>
      {month.toLocaleUpperCase()}
    </ThemedText>
  );
}

/** A view is used again for entries of the same type only. */
const typeOf = (entry: object) => ("month" in entry ? "month" : "row");

const styles = StyleSheet.create({
  fill: { flex: 1 },
  month: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.three, paddingTop: Spacing.three },
});
