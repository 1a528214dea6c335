import type { Store } from "./store";

const KEPT_MS = 24 * 60 * 60 * 1000;

// A phone asks again when an answer got lost, with the same id. Short refs start over with each run of the
// app and say nothing.
const LASTING_REF = /^[0-9a-f]{8}-[0-9a-f-]{27}$/i;

export function recallAnswer(store: Store, deviceId: string, ref: string): object | null {
  if (!LASTING_REF.test(ref)) return null;
  const row = store.first<{ answer: string }>(
    "select answer from answers where device_id = ? and ref = ?",
    deviceId,
    ref,
  );
  return row ? JSON.parse(row.answer) : null;
}

export function rememberAnswer(store: Store, deviceId: string, ref: string, answer: object, now: number) {
  if (!LASTING_REF.test(ref)) return;
  store.put("answers", { device_id: deviceId, ref, answer: JSON.stringify(answer), at: now });
  store.run("delete from answers where at < ?", now - KEPT_MS);
}
