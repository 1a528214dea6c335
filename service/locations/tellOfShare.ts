/*
 * Announces a share to the devices of the chat's current members, building the view anew for each
 * because its key differs from device to device.
 */
import type { LiveShareView } from "../../src/model/views";
import type { Asker, Change } from "../Change";
import { currentMemberIds } from "../chats/membership";
import { type ShareRow, shareView } from "./shareRows";
import { wantLiveKey } from "./wantedKeys";

/** To each device, with the key that is sealed for it. The one that asked has its answer. */
export function tellOfShare(change: Change, row: ShareRow, askingDevice: string) {
  const members = new Set(currentMemberIds(change.store, row.conversation_id));
  const devices = change.store.all<{ id: string; user_id: string }>("select id, user_id from devices");
  for (const { id: deviceId, user_id: userId } of devices) {
    // Only the asking device is left out; the sharer's other devices are told.
    if (deviceId === askingDevice || !members.has(userId)) continue;
    change.toDevice(deviceId, { type: "live.share", ...shownTo(change, row, { userId, deviceId }) });
  }
}

export function shownTo(change: Change, row: ShareRow, asker: Asker): LiveShareView {
  const view = shareView(change.store, row, asker);
  // A share in the clear has no `sealed` part and needs no key.
  if (view.sealed && !view.sealed.key) wantLiveKey(change, row, asker);
  return view;
}
