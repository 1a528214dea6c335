/*
 * Passes a sealed box from one device of an account to another of the same account. The sender
 * stores it under the receiving device's id; the receiver reads it by its own id and deletes it in
 * a separate call, so reading alone does not use it up.
 */
import { type HandoffView, SendHandoffInput, type SendHandoffResponse } from "../../src/model/keys";
import { signedIn } from "../endpoint";
import { notFound } from "../failure";
import type { Store } from "../store";

export const handoffEndpoints = [
  signedIn("POST /keys/handoffs", SendHandoffInput, ({ store }, asker, { body }): SendHandoffResponse => {
    // The box holds everything that opens the account, and the sending phone does not check whose device it is.
    const toDeviceName =
      body.toDeviceId !== asker.deviceId && deviceName(store, body.toDeviceId, asker.userId);
    // The asker's own device gives false and a device of another account gives undefined, so both
    // end in the same refusal.
    if (!toDeviceName) throw notFound();
    const handoff = {
      sealed: body.sealed,
      fromDeviceId: asker.deviceId,
      fromDeviceName: deviceName(store, asker.deviceId, asker.userId),
    };
    store.put("handoffs", { to_device: body.toDeviceId, handoff: JSON.stringify(handoff) });
    return { toDeviceName };
  }),

  signedIn("GET /keys/handoffs/current", null, ({ store }, { deviceId }): HandoffView => {
    const row = store.first<{ handoff: string }>(
      "select handoff from handoffs where to_device = ?",
      deviceId,
    );
    return { handoff: row ? JSON.parse(row.handoff) : null };
  }),

  signedIn("DELETE /keys/handoffs/current", null, ({ store }, { deviceId }) => {
    store.run("delete from handoffs where to_device = ?", deviceId);
  }),
];

/**
 * Asks for the owner as well as the id, so a device of somebody else looks like one that does not
 * exist.
 */
function deviceName(store: Store, deviceId: string, userId: string): string | undefined {
  return store.first<{ name: string }>(
    "select name from devices where id = ? and user_id = ?",
    deviceId,
    userId,
  )?.name;
}
