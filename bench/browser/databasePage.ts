/*
 * Times the app's queries against the bare statements behind them. The database is filled and
 * closed, then opened again with a recorder. Each query runs once to learn its statements, which
 * are then replayed as its floor.
 */
import { openDatabase } from "../../src/db/openDatabase";
import { openRecorded } from "../../src/db/testing/recordStatements";
import { startDatabases } from "../../src/platform/database.web";
import { fill, QUERIES } from "../largeAccount";
import { type Figure, fastest } from "../report";

const FILE = "bench.db";

/** Runs in an empty page that has nothing but the app's database. */
export async function measure(): Promise<Figure[]> {
  await startDatabases(() => {});
  const { db, close } = openDatabase(FILE);
  fill(db);
  close();

  const { db: recorded, connection, record } = openRecorded(FILE);
  return Object.entries(QUERIES).map(([name, query]) => {
    const statements = [...record(query)]; // the list goes on growing
    const [ms, floorMs] = fastest(
      () => query(recorded),
      () => {
        // With the recorded parameters and in the recorded order.
        for (const { sql, params, rows } of statements) connection.run(sql, params, rows as "lists");
      },
    );
    return { name: `${name}, ${statements.length} statements`, ms, floorMs };
  });
}
