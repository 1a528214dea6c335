import { getTableColumns, sql } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import type { AppDatabase } from "./handle";

type Row<Table extends SQLiteTable> = Table["$inferInsert"];
type Column<Table extends SQLiteTable> = keyof Row<Table> & string;
type Values = Record<string, unknown>;

/** What becomes of a row that is there already. Columns not named here take the new value. */
interface Conflict<Table extends SQLiteTable> {
  key: Column<Table>[];
  /** Written with new rows only. */
  keep?: Column<Table>[];
  /** SQL for the value to store: a column's name stands for the stored value, "excluded." before it for the new one. */
  merge?: Partial<Record<Column<Table>, string>>;
  /** A time that changes only when something else does. */
  stamp?: Column<Table>;
}

/**
 * Inserts or updates any number of rows with one statement: a trip to the database costs as much as a row. Rows that
 * would stay the same are not touched, so live queries sleep on. A member that a row lacks keeps its stored value;
 * one that is no column, or that SQLite works out itself, is left out.
 */
export function writeRows<Table extends SQLiteTable>(
  db: AppDatabase,
  table: Table,
  rows: readonly Row<Table>[],
  conflict?: Conflict<Table>,
) {
  const columns = getTableColumns(table);
  for (const [members, group] of byMembers(rows as readonly Values[], columns)) {
    const stored = (row: Values, member: string) =>
      row[member] === null ? null : columns[member]!.mapToDriverValue(row[member]);
    // Most columns hold one value throughout a page of messages: said once, SQLite need not read it for each row.
    const first = group[0]!;
    const differing = members.filter((member) => group.some((row) => row[member] !== first[member]));
    const lists = group.map((row) => differing.map((member) => stored(row, member)));
    const values = members.map((member) => {
      const place = differing.indexOf(member);
      return place < 0 ? sql.param(first[member], columns[member]) : sql.raw(`value ->> ${place}`);
    });
    const names = members.map((member) => `"${columns[member]!.name}"`);
    db.run(sql`
      insert into ${table} (${sql.raw(names.join())})
      select ${sql.join(values, sql.raw(","))} from jsonb_each(${JSON.stringify(lists)})
      where true ${sql.raw(conflict ? onConflict(members, names, conflict) : "")}`);
  }
}

function onConflict<Table extends SQLiteTable>(
  members: string[],
  names: string[],
  conflict: Conflict<Table>,
) {
  const { key, keep = [], merge = {}, stamp } = conflict;
  const nameOf = (member: string) => names[members.indexOf(member)]!;
  const updated = members
    .filter((member) => !(key as string[]).includes(member) && !(keep as string[]).includes(member))
    .map((member) => {
      const name = nameOf(member);
      const value = (merge as Record<string, string | undefined>)[member] ?? `excluded.${name}`;
      return { member, name, value };
    });
  const target = `on conflict (${key.map(nameOf).join()})`;
  const changes = updated
    .filter(({ member }) => member !== stamp)
    .map(({ name, value }) => `${name} is not (${value})`);
  if (changes.length === 0) return `${target} do nothing`;
  const set = updated.map(({ name, value }) => `${name} = ${value}`);
  return `${target} do update set ${set.join()} where ${changes.join(" or ")}`;
}

/** Mostly one group: rows made by the same code have the same members. */
function byMembers(
  rows: readonly Values[],
  columns: Record<string, { generated: unknown }>,
): [string[], Values[]][] {
  const names = Object.keys(columns).filter((name) => !columns[name]!.generated);
  const groups = new Map<string, [string[], Values[]]>();
  for (const row of rows) {
    // A mark for each column: joined names take noticeably longer when thousands of rows come in.
    let shape = "";
    for (const name of names) shape += row[name] === undefined ? "-" : "x";
    const group = groups.get(shape);
    if (group) group[1].push(row);
    else groups.set(shape, [names.filter((_, index) => shape[index] === "x"), [row]]);
  }
  return [...groups.values()];
}
