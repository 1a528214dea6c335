import { type SQL, type SQLWrapper, sql } from "drizzle-orm";
import type { AppDatabase } from "./handle";

/** Has a query built once for each database: in the phone's engine, building costs more than running it. */
export function prepared<Query>(build: (db: AppDatabase) => Query): (db: AppDatabase) => Query {
  const queries = new WeakMap<object, Query>();
  return (db) => {
    const session = sessionOf(db);
    const known = queries.get(session);
    if (known) return known;
    const query = build(db);
    queries.set(session, query);
    return query;
  };
}

/** What a database and all its transactions have in common. The query builder has it, but doesn't show its type. */
function sessionOf(db: AppDatabase): object {
  return (db as unknown as { session: object }).session;
}

/** A value that is given when the query runs. */
export const given = sql.placeholder;

/** A condition for a list of values, given as JSON text when the query runs. */
export function isOneOfGiven(column: SQLWrapper, name: string): SQL {
  return sql`${column} in (select value from json_each(${given(name)}))`;
}
