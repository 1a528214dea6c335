import { type SQL, type SQLWrapper, sql } from "drizzle-orm";
import type { AppDatabase } from "./handle";

/** Has a query built once for each database: in the phone's engine, building costs more than running it. */
export function prepared<Query>(build: (db: AppDatabase) => Query): (db: AppDatabase) => Query {
  const queries = new WeakMap<AppDatabase, Query>();
  return (db) => {
    const known = queries.get(db);
    if (known) return known;
    const query = build(db);
    queries.set(db, query);
    return query;
  };
}

/** A value that is given when the query runs. */
export const given = sql.placeholder;

/** A condition for a list of values, given as JSON text when the query runs. */
export function isOneOfGiven(column: SQLWrapper, name: string): SQL {
  return sql`${column} in (select value from json_each(${given(name)}))`;
}
