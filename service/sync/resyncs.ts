import type { Asker } from "../Change";
import type { Store } from "../store";

// When the service has gone back, phones know events that it no longer has. One that returns once other events
// carry the same numbers would go on behind those and miss them: it has to start the chat afresh.

type Row = { device_id: string; conversation_id: string; after_seq: number; cursor: number | null };

/**
 * For a service that starts, perhaps from a backup: no phone can know more than its data. Whoever does has seen what
 * was lost.
 */
export function expectResyncs(store: Store) {
  store.run(
    `insert into resyncs (device_id, conversation_id, after_seq)
     select devices.id, conversations.id, last_seq from devices join members using (user_id)
     join conversations on conversations.id = conversation_id where true ${ON_CONFLICT}`,
  );
}

/** Of every device that knows events after this number. */
export function expectResync(store: Store, chatId: string, afterSeq: number) {
  store.run(
    `insert into resyncs (device_id, conversation_id, after_seq)
     select devices.id, conversation_id, ? from devices join members using (user_id) where conversation_id = ?
     ${ON_CONFLICT}`,
    afterSeq,
    chatId,
  );
}

const ON_CONFLICT = "on conflict do update set after_seq = min(after_seq, excluded.after_seq), cursor = null";

/** Said until the device's cursor shows that it has heard. Without a cursor it doesn't hold the chat yet. */
export function needsResync(
  store: Store,
  { deviceId }: Asker,
  chatId: string,
  cursor: number | undefined,
): boolean {
  const isRow = "device_id = ? and conversation_id = ?";
  const row = store.first<Row>(`select * from resyncs where ${isRow}`, deviceId, chatId);
  if (!row) return false;
  const isStale = cursor !== undefined && cursor > row.after_seq && cursor === (row.cursor ?? cursor);
  if (isStale) store.put("resyncs", { ...row, cursor });
  else store.run(`delete from resyncs where ${isRow}`, deviceId, chatId);
  return isStale;
}
