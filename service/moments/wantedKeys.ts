import type { Asker, Change } from "../Change";
import type { DueWork } from "../dueWork";
import type { Store } from "../store";
import { type MomentRow, maySee } from "./momentRows";

/** Phones take no notice of what they are asked sooner again. */
const ASK_AGAIN_MS = 11_000;

/** Has the author asked for the key of a moment that this device got without one. */
export function wantMomentKey({ store, now }: Change, row: MomentRow, deviceId: string) {
  const hasMadeKey = JSON.parse(row.sealed!).dv === deviceId;
  if (hasMadeKey || !store.first("select 1 from device_keys where device_id = ?", deviceId)) return;
  store.run(
    "update moments set ask_at = max(?, asked_at + ?) where id = ? and ask_at is null",
    now,
    ASK_AGAIN_MS,
    row.id,
  );
}

/** What was sealed for an earlier key of the device doesn't open any more. */
export function wantMomentKeysAnew(change: Change, { userId, deviceId }: Asker) {
  change.store.run("delete from moment_keys where to_device = ?", deviceId);
  const sealed = change.store.all<MomentRow>("select * from moments where sealed is not null");
  for (const row of sealed) if (maySee(change.store, row, userId)) wantMomentKey(change, row, deviceId);
}

export const momentKeyAsking: DueWork = {
  nextAt: (store: Store) => store.first<{ at: number | null }>("select min(ask_at) as at from moments")!.at,
  run(change) {
    const wanted = change.store.all<{ id: string; user_id: string }>(
      "update moments set ask_at = null, asked_at = ?1 where ask_at <= ?1 returning id, user_id",
      change.now,
    );
    for (const { id, user_id } of wanted) {
      change.toUsers([user_id], { type: "moment.keys.wanted", momentId: id });
    }
  },
};
