/*
 * Hands out the keys that open a member's live position in a conversation. The sharing device
 * first asks who is ready and which devices already hold the key, then posts shares sealed for
 * devices. A new key id replaces the old key with all that belonged to it, while the same id adds
 * further devices. What is kept is stored and sent to its devices.
 */
import { type ItemKeyShare, ShareItemKeysRequest } from "../../src/model/itemKeys";
import type { LiveKeysResponse } from "../../src/model/location";
import type { Asker, Change } from "../Change";
import { currentMemberIds, memberIn } from "../chats/membership";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { waitingForKeys } from "../keys/readiness";
import { MESSAGES } from "../messages";
import { watchPositions } from "./positions";
import { type ShareRow, shareOf } from "./shareRows";
import { tellOfShare } from "./tellOfShare";

export const liveKeyEndpoints = [
  signedIn(
    "GET /conversations/{id}/live-location/keys",
    null,
    (change, asker, { path }): LiveKeysResponse => {
      const { store } = change;
      memberIn(store, path.id, asker.userId);
      const waitingFor = waitingForKeys(store, currentMemberIds(store, path.id));
      // The join leaves out devices that no longer exist, so the sharer does not count them as
      // holders.
      const holders = store.all<{ deviceId: string; userId: string }>(
        `select to_device as "deviceId", devices.user_id as "userId" from live_keys join devices on devices.id = to_device
       where conversation_id = ? and live_keys.user_id = ?`,
        path.id,
        asker.userId,
      );
      // Null when the asker shares no position here, or shares one without a key.
      const keyId = shareOf(store, path.id, asker.userId)?.key_id ?? null;
      return { sealable: waitingFor.length === 0, waitingFor, keyId, holders };
    },
  ),

  signedIn("POST /conversations/{id}/live-location/keys", ShareItemKeysRequest, (change, asker, question) => {
    const { path, body } = question;
    const { store } = change;
    memberIn(store, path.id, asker.userId);
    const row = shareOf(store, path.id, asker.userId);
    if (!row) throw notFound();
    // Another device of the same user may not replace the key either.
    if (row.device_id !== asker.deviceId) throw new Failure("forbidden", MESSAGES.notAllowed);
    const isNew = row.key_id !== body.keyId;
    // Mirrors the update below, so that the later steps see the new key id and no position without
    // reading the row again.
    const current = { ...row, ...(isNew && { key_id: body.keyId, position: null, position_at: null }) };
    // The stored position goes together with the old key, and so do the old shares; otherwise
    // devices would count as holders of a key that they lack.
    if (isNew) {
      watchPositions(change, [asker.userId], () => {
        store.run("delete from live_keys where conversation_id = ? and user_id = ?", path.id, asker.userId);
        store.run(
          `update live_shares set key_id = ?, position = null, position_at = null
           where conversation_id = ? and user_id = ?`,
          body.keyId,
          path.id,
          asker.userId,
        );
      });
    }
    // Has to get the changed row, because the shares are checked against its key id.
    const kept = keepLiveKeys(change, current, asker, body.keys);
    if (isNew) tellOfShare(change, current, asker.deviceId);
    const frame = { type: "live.key" as const, userId: asker.userId, conversationId: path.id };
    for (const key of kept) change.toDevice(key.to, { ...frame, key });
  }),
];

/** Answers those whose devices may still have them: somebody may have signed out or left meanwhile. */
export function keepLiveKeys(
  { store }: Change,
  row: ShareRow,
  { userId, deviceId }: Asker,
  keys: ItemKeyShare[],
): ItemKeyShare[] {
  // One share that names another user, device or key refuses the whole list. If the row has key
  // "b", a share for key "a" fails even beside good ones. An empty list passes and keeps nothing.
  const isTheirs = keys.every(({ su, sd, sk }) => su === userId && sd === deviceId && sk === row.key_id);
  if (!isTheirs) throw new Failure("forbidden", MESSAGES.notAllowed);
  const members = new Set(currentMemberIds(store, row.conversation_id));
  // A missing device or one whose owner is no longer a member is dropped silently, so the other
  // shares still arrive.
  const kept = keys.filter(({ to }) => {
    const device = store.first<{ user_id: string }>("select user_id from devices where id = ?", to);
    return device && members.has(device.user_id);
  });
  for (const key of kept) {
    store.put("live_keys", {
      conversation_id: row.conversation_id,
      user_id: row.user_id,
      to_device: key.to,
      share: JSON.stringify(key),
    });
  }
  return kept;
}
