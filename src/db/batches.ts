import { type SQL, type SQLWrapper, sql } from "drizzle-orm";

/**
 * A condition for any number of values, with one parameter and one text, so that the statement stays prepared. A
 * query that is itself built only once takes `isOneOfGiven`.
 */
export function oneOf(column: SQLWrapper, values: readonly (string | number)[]): SQL {
  return sql`${column} in (select value from json_each(${JSON.stringify(values)}))`;
}

/** Writes long lists some rows at a time: one statement a row is slow, and a statement takes only so many values. */
export function inBatches<Row>(rows: readonly Row[], write: (batch: Row[]) => void, size = 50) {
  for (let start = 0; start < rows.length; start += size) write(rows.slice(start, start + size));
}
