/*
 * Keeps the signed-in devices and the two secrets that admit them: a lasting token for requests
 * and a short-lived ticket for opening a socket. Both are stored only as hashes, so a lookup
 * hashes what was presented and compares. Either one resolves to an Asker, the pair of user and
 * device that the endpoints work with. Every sign-out shown, be it logout, removal, a new password
 * or a deleted account, goes through endDevice.
 */
import { createHash, randomBytes } from "node:crypto";
import { type Device, type DeviceInfo, UpdateDeviceRequest } from "../../src/model/account";
import { uuidv7 } from "../../src/model/ids";
import type { Asker, Change } from "../Change";
import { signedIn } from "../endpoint";
import { notFound } from "../failure";
import { endSharesOf } from "../locations/sharing";
import { watchPresence } from "../people/presence";
import type { Store } from "../store";

const TICKET_MS = 30_000;

type DeviceRow = {
  id: string;
  user_id: string;
  platform: Device["platform"];
  name: string;
  app_version: string;
  push_token: string | null;
  created_at: number;
  last_seen_at: number | null;
};

export const deviceEndpoints = [
  signedIn("POST /ws/ticket", null, (change, asker) => {
    // takeTicket removes only the ticket it is given, so those nobody came back with are cleared
    // here.
    change.store.run("delete from tickets where expires_at < ?", change.now);
    const ticket = newToken();
    change.store.put("tickets", {
      ticket_hash: hashOf(ticket),
      device_id: asker.deviceId,
      expires_at: change.now + TICKET_MS,
    });
    return { ticket };
  }),

  signedIn("GET /me/devices", null, (change, asker) => {
    const rows = change.store.all<DeviceRow>(
      "select * from devices where user_id = ? order by created_at desc, id",
      asker.userId,
    );
    return { devices: rows.map((row) => deviceView(row, asker.deviceId)) };
  }),

  signedIn("PUT /me/devices/current", UpdateDeviceRequest, (change, asker, { body }) => {
    // The keys go into the SQL text below as column names, so they have to be fixed here and must
    // not come from the request. Values are bound.
    const columns = {
      push_token: body.pushToken,
      voip_token: body.voipToken,
      name: body.name,
      app_version: body.appVersion,
      language: body.language,
      locked_chats: body.lockedChats && JSON.stringify(body.lockedChats),
      parked: body.parked,
    };
    for (const [column, value] of Object.entries(columns)) {
      // Undefined means the field was not sent and leaves its column alone. Null is not skipped:
      // it is written and clears the column.
      if (value === undefined) continue;
      change.store.run(`update devices set ${column} = ? where id = ?`, value, asker.deviceId);
    }
  }),

  signedIn("DELETE /me/devices/{id}", null, (change, asker, { path }) => {
    // endDevice deletes by id alone, so ownership has to be settled here. Somebody else's device
    // gives the same answer as one that doesn't exist.
    const isOwn = change.store.first(
      "select 1 from devices where id = ? and user_id = ?",
      path.id,
      asker.userId,
    );
    if (!isOwn) throw notFound();
    endDevice(change, { userId: asker.userId, deviceId: path.id });
  }),

  signedIn("POST /auth/logout", null, (change, asker) => endDevice(change, asker)),
];

/** Every sign-in makes a new device. The token is told once and kept only as its hash. */
export function addDevice(change: Change, userId: string, info: DeviceInfo) {
  const deviceId = uuidv7(change.now);
  const token = newToken();
  change.store.put("devices", {
    id: deviceId,
    user_id: userId,
    token_hash: hashOf(token),
    platform: info.platform,
    name: info.name,
    app_version: info.appVersion,
    language: info.language,
    created_at: change.now,
    last_seen_at: change.now,
  });
  return { deviceId, token };
}

export function noteSeen({ store, now }: Change, deviceId: string) {
  store.run("update devices set last_seen_at = ? where id = ?", now, deviceId);
}

/**
 * Ends the shares tied to the device, deletes its row, which makes its token useless, and takes
 * its connections out of the register. That last step runs inside watchPresence, as it can change
 * whether the person counts as present. The sockets themselves are closed only in the change's
 * afterwards step.
 */
export function endDevice(change: Change, { userId, deviceId }: Asker) {
  endSharesOf(change, userId, { deviceId });
  change.store.run("delete from devices where id = ?", deviceId);
  const ended = watchPresence(change, userId, () => change.connections.takeDevice(deviceId));
  change.afterwards(() => {
    for (const { link } of ended) link.close(4001, "Signed out");
  });
}

export function deviceOfToken(store: Store, token: string): Asker | undefined {
  return store.first<Asker>(
    'select user_id as "userId", id as "deviceId" from devices where token_hash = ?',
    hashOf(token),
  );
}

/** A ticket opens one socket, within half a minute. */
export function takeTicket(store: Store, ticket: string, now: number): Asker | undefined {
  // The last millisecond still counts: a ticket made at 1,000 works up to and including 31,000.
  // The join finds nothing once the device has been deleted.
  const asker = store.first<Asker>(
    `select user_id as "userId", devices.id as "deviceId" from tickets
     join devices on devices.id = device_id where ticket_hash = ? and expires_at >= ?`,
    hashOf(ticket),
    now,
  );
  // Comes after the lookup and runs whatever that found, so a second try with the same ticket gets
  // undefined.
  store.run("delete from tickets where ticket_hash = ?", hashOf(ticket));
  return asker;
}

/**
 * Tells whether there is a push token, not the token itself. Null for last seen is kept apart,
 * because new Date(null) would be the start of 1970.
 */
function deviceView(row: DeviceRow, currentId: string): Device {
  return {
    id: row.id,
    platform: row.platform,
    name: row.name,
    appVersion: row.app_version,
    hasPushToken: row.push_token !== null,
    lastSeenAt: row.last_seen_at === null ? null : new Date(row.last_seen_at).toISOString(),
    createdAt: new Date(row.created_at).toISOString(),
    current: row.id === currentId,
  };
}

function newToken() {
  return randomBytes(32).toString("base64url");
}

/**
 * Without a salt, equal secrets give equal hashes, which is what lets a row be found by its hash.
 * That suits long random secrets; passwords, which people choose, go through hashPassword instead.
 */
export function hashOf(secret: string) {
  return createHash("sha256").update(secret).digest("base64url");
}
