import type { AppLanguage } from "../../src/model/account";
import { uuidv7 } from "../../src/model/ids";
import type { Change } from "../Change";
import type { Store } from "../store";

const KEPT_MS = 24 * 60 * 60 * 1000;

/** Without words the phone makes the notification itself, if any. */
export type Push = {
  data: Record<string, unknown>;
  title?: string;
  body?: string;
  /** Which buttons the notification has, and how loud it is. */
  category?: "message" | "read-only" | "missed-call";
  channel?: "messages" | "calls";
};

export type SentPush = Push & { id: string; deviceId: string; at: string };

type PushDevice = {
  id: string;
  user_id: string;
  username: string;
  language: AppLanguage | null;
  push_token: string | null;
  locked_chats: string;
  parked: number;
};

/** Connected or not, registered for pushes or not: who has the app open gets the message twice and shows it once. */
export function pushDevices(store: Store, userId: string): PushDevice[] {
  return store.all<PushDevice>(
    "select devices.*, username from devices join users on users.id = user_id where user_id = ?",
    userId,
  );
}

/** No provider stands behind this service: pushes go into a list, for tests to read. */
export function push(change: Change, device: PushDevice, { data, ...words }: Push, delayMs = 0) {
  change.store.put("pushes", {
    id: uuidv7(change.now),
    device_id: device.id,
    at: change.now + delayMs,
    ...words,
    // Several accounts can share a phone.
    data: JSON.stringify({ to: device.user_id, ...data }),
  });
  change.store.run("delete from pushes where at < ?", change.now - KEPT_MS);
}

export function sentPushes(store: Store, now: number): SentPush[] {
  type Row = Omit<SentPush, "data" | "deviceId" | "at"> & { device_id: string; at: number; data: string };
  return store
    .all<Row>("select * from pushes where at <= ? order by at, id", now)
    .map(({ device_id, at, data, ...words }) => ({
      ...words,
      deviceId: device_id,
      at: new Date(at).toISOString(),
      data: JSON.parse(data),
    }));
}
