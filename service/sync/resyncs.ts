import type { Asker } from "../Change";
import type { Store } from "../store";

// When the service has gone back, phones know events that it no longer has. One that returns once other events
// carry the same numbers would go on behind those and miss them: it has to start the chat afresh.

type Row = { device_id: string; conversation_id: string; after_seq: number; cursor: number | null };

/** Of all chats, by how far they had come. Call the answer when the service has gone back. */
export function beforeGoingBack(store: Store): () => void {
  const expected = store.all<Row>("select * from resyncs");
  const before = lastSeqs(store);
  return () => {
    for (const row of expected) store.put("resyncs", row);
    for (const [chatId, seq] of lastSeqs(store)) {
      if (seq < (before.get(chatId) ?? 0)) expectResync(store, chatId, seq);
    }
  };
}

/** Of every device that knows events after this number. */
export function expectResync(store: Store, chatId: string, afterSeq: number) {
  store.run(
    `insert into resyncs (device_id, conversation_id, after_seq)
     select devices.id, conversation_id, ? from devices join members using (user_id) where conversation_id = ?
     on conflict do update set after_seq = min(after_seq, excluded.after_seq), cursor = null`,
    afterSeq,
    chatId,
  );
}

/** Said until the device's cursor shows that it has heard. */
export function needsResync(store: Store, { deviceId }: Asker, chatId: string, cursor: number): boolean {
  const isRow = "device_id = ? and conversation_id = ?";
  const row = store.first<Row>(`select * from resyncs where ${isRow}`, deviceId, chatId);
  if (!row) return false;
  const isStale = cursor > row.after_seq && cursor === (row.cursor ?? cursor);
  if (isStale) store.put("resyncs", { ...row, cursor });
  else store.run(`delete from resyncs where ${isRow}`, deviceId, chatId);
  return isStale;
}

function lastSeqs(store: Store) {
  const chats = store.all<{ id: string; last_seq: number }>("select id, last_seq from conversations");
  return new Map(chats.map(({ id, last_seq }) => [id, last_seq]));
}
