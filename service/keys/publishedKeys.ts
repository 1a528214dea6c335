/*
 * Publishes the identity key of a user and the signed key of each device, and shows them to
 * others. Device keys hang on the identity that signed them: a changed identity removes them, and
 * the devices have to publish again. A device key that is new sets off fresh requests for moment
 * and live location keys.
 */
import {
  type DeviceKeyView,
  type MemberKeysView,
  PublishDeviceKeyInput,
  PublishIdentityKeyInput,
} from "../../src/model/keys";
import { currentMemberIds, memberIn } from "../chats/membership";
import { signedIn } from "../endpoint";
import { wantLiveKeysAnew } from "../locations/wantedKeys";
import { wantMomentKeysAnew } from "../moments/wantedKeys";
import type { Store } from "../store";

export const publishedKeyEndpoints = [
  signedIn("GET /keys/me", null, ({ store }, { userId, deviceId }) => {
    // A device that has published nothing yields an empty list, which the default turns into null.
    const [device = null] = deviceKeys(store, "devices.id = ?", deviceId);
    const backup = store.first("select 1 from backup_identity where user_id = ?", userId);
    return { identityKey: identityKeyOf(store, userId), hasBackup: backup !== undefined, device };
  }),

  signedIn("GET /keys/users/{id}", null, ({ store }, _, { path }) => ({
    userId: path.id,
    identityKey: identityKeyOf(store, path.id),
  })),

  signedIn("GET /conversations/{id}/keys", null, ({ store }, { userId }, { path }) => {
    memberIn(store, path.id, userId);
    return { members: keysOf(store, currentMemberIds(store, path.id)) };
  }),

  signedIn("PUT /keys/identity", PublishIdentityKeyInput, ({ store }, { userId }, { body }) => {
    // Without this return, sending the same key again would delete device keys that are still
    // valid.
    if (identityKeyOf(store, userId) === body.identityKey) return;
    // The old identity signed them, so nobody could trust them any more.
    store.run(
      "delete from device_keys where device_id in (select id from devices where user_id = ?)",
      userId,
    );
    store.put("identity_keys", { user_id: userId, identity_key: body.identityKey });
  }),

  signedIn("PUT /keys/device", PublishDeviceKeyInput, (change, asker, { body }) => {
    const { deviceId } = asker;
    // Has to be asked before the row is written, since afterwards it would match every time. After
    // a change of identity the rows are gone, so even an unchanged device key counts as new.
    const isNew = !change.store.first(
      "select 1 from device_keys where device_id = ? and public_key = ?",
      deviceId,
      body.publicKey,
    );
    change.store.put("device_keys", {
      device_id: deviceId,
      public_key: body.publicKey,
      signature: body.signature,
    });
    // A new signature for the same public key is stored, but the keys that others sealed for it
    // need no replacement.
    if (!isNew) return;
    wantMomentKeysAnew(change, asker);
    wantLiveKeysAnew(change, asker);
  }),
];

/**
 * Keeps the order of the given ids. Somebody without keys still appears, with a null identity and
 * no devices.
 */
export function keysOf(store: Store, userIds: string[]): MemberKeysView[] {
  return userIds.map((userId) => ({
    userId,
    identityKey: identityKeyOf(store, userId),
    devices: deviceKeys(store, "devices.user_id = ?", userId),
  }));
}

function identityKeyOf(store: Store, userId: string): string | null {
  const row = store.first<{ identity_key: string }>(
    "select identity_key from identity_keys where user_id = ?",
    userId,
  );
  return row?.identity_key ?? null;
}

/**
 * The condition becomes part of the SQL text, so callers pass fixed text with one placeholder; the
 * id itself is bound to it.
 */
function deviceKeys(store: Store, condition: string, id: string): DeviceKeyView[] {
  return store.all<DeviceKeyView>(
    `select device_id as "deviceId", public_key as "publicKey", signature from device_keys
     join devices on devices.id = device_id where ${condition} order by device_id`,
    id,
  );
}
