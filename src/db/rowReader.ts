import { Column, type GetColumnData } from "drizzle-orm";

type Columns = Record<string, Column>;
type Row<Shown extends Columns> = { [Name in keyof Shown]: GetColumnData<Shown[Name]> };

/**
 * Makes a row of the list of its values, as `values()` of a query gives it; what follows in the list is ignored. For
 * long lists: the query builder's own reading takes almost as long as the query, and far longer on a phone.
 */
export function rowReader<Shown extends Columns>(columns: Shown) {
  const names = Object.keys(columns);
  const decoders = Object.values(columns).map((column) =>
    column.mapFromDriverValue === Column.prototype.mapFromDriverValue ? null : column,
  );
  const blank = Object.fromEntries(names.map((name): [string, unknown] => [name, null]));

  return (values: readonly unknown[]) => {
    const row = { ...blank };
    for (let index = 0; index < names.length; index++) {
      const value = values[index];
      if (value === null) continue;
      const decoder = decoders[index];
      row[names[index]!] = decoder ? decoder.mapFromDriverValue(value) : value;
    }
    return row as Row<Shown>;
  };
}
