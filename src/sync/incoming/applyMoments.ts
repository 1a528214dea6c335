import { not, or, type SQL } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { moments } from "../../db/schema/places";
import { writeRows } from "../../db/writeRows";
import type { MomentView } from "../../model/moments";
import { msOr } from "../times";

export function applyMoment(db: AppDatabase, moment: MomentView) {
  writeMoments(db, [moment]);
}

/** The whole list: all others go, except those that `keeps` picks. */
export function applyMoments(db: AppDatabase, list: MomentView[], keeps?: SQL) {
  const isListed = oneOf(
    moments.id,
    list.map(({ id }) => id),
  );
  db.delete(moments)
    .where(not(or(isListed, keeps)!))
    .run();
  writeMoments(db, list);
}

function writeMoments(db: AppDatabase, list: MomentView[]) {
  const rows = list.map((moment) => ({
    ...moment,
    createdAt: msOr(moment.createdAt),
    expiresAt: msOr(moment.expiresAt),
  }));
  // A moment that was looked at here stays viewed: the service may not know of it yet.
  writeRows(db, moments, rows, { key: ["id"], merge: { viewed: "max(viewed, excluded.viewed)" } });
}
