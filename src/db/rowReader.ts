import { Column, getTableColumns } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";

/**
 * Makes whole rows of a table from lists of their values, as `values()` of a query gives them. For long lists: the
 * query builder's own reading takes almost as long as the query, and far longer on a phone.
 */
export function rowReader<Table extends SQLiteTable>(table: Table) {
  const fields = Object.entries(getTableColumns(table)).map(([name, column]) => {
    const isStoredAsIs = column.mapFromDriverValue === Column.prototype.mapFromDriverValue;
    return { name, column: isStoredAsIs ? null : column };
  });

  const read = (values: unknown[]) => {
    const row: Record<string, unknown> = {};
    for (let index = 0; index < fields.length; index++) {
      const { name, column } = fields[index]!;
      const value = values[index];
      row[name] = column && value !== null ? column.mapFromDriverValue(value) : value;
    }
    return row as Table["$inferSelect"];
  };
  return (lists: unknown[][]) => lists.map(read);
}
