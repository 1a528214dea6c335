import type { Asker, Change } from "../Change";
import type { DueWork } from "../dueWork";
import type { ShareRow } from "./shareRows";

/** Phones take no notice of what they are asked sooner again. */
const ASK_AGAIN_MS = 11_000;

/** Has the sharer asked for the key, if this device lacks it and could open it. */
export function wantLiveKey({ store, now }: Change, row: ShareRow, { userId, deviceId }: Asker) {
  if (row.key_id === null || userId === row.user_id) return; // the person's own devices do without
  if (!store.first("select 1 from device_keys where device_id = ?", deviceId)) return;
  const share = [row.conversation_id, row.user_id];
  const hasKey = store.first(
    "select 1 from live_keys where conversation_id = ? and user_id = ? and to_device = ?",
    ...share,
    deviceId,
  );
  if (hasKey) return;
  store.run(
    `update live_shares set ask_at = max(?, asked_at + ?)
     where conversation_id = ? and user_id = ? and ask_at is null`,
    now,
    ASK_AGAIN_MS,
    ...share,
  );
}

/** What was sealed for an earlier key of the device doesn't open any more. */
export function wantLiveKeysAnew(change: Change, asker: Asker) {
  change.store.run("delete from live_keys where to_device = ?", asker.deviceId);
  const rows = change.store.all<ShareRow>(
    `select live_shares.* from live_shares join members using (conversation_id)
     where members.user_id = ? and left_at is null`,
    asker.userId,
  );
  for (const row of rows) wantLiveKey(change, row, asker);
}

export const liveKeyAsking: DueWork = {
  nextAt: (store) => store.first<{ at: number | null }>("select min(ask_at) as at from live_shares")!.at,
  run(change) {
    const wanted = change.store.all<ShareRow>(
      "update live_shares set ask_at = null, asked_at = ?1 where ask_at <= ?1 returning *",
      change.now,
    );
    for (const { conversation_id, device_id } of wanted) {
      change.toDevice(device_id, { type: "live.keys.wanted", conversationId: conversation_id });
    }
  },
};
