/*
 * Carries sealed sender keys between devices and lets a device ask a sender for a key that it
 * lacks. Shares and requests are stored before they are sent to the device, so one that is offline
 * finds them through pendingKeyFrames when it returns. They stay stored until the device
 * acknowledges their ids.
 */
import { uuidv7 } from "../../src/model/ids";
import {
  type KeyRequest,
  type PendingKeyRequest,
  type PendingShare,
  type SealedShare,
  ShareKeysInput,
} from "../../src/model/keys";
import type { ServerFrame } from "../../src/model/serverFrames";
import type { Asker, Change } from "../Change";
import { memberIn } from "../chats/membership";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { on } from "../frameHandler";
import { MESSAGES } from "../messages";
import type { Store } from "../store";

const SHARES_PER_FRAME = 64;

export const keyShareEndpoints = [
  signedIn("POST /keys/shares", ShareKeysInput, (change, asker, { body }) =>
    shareKeys(change, asker, body.shares),
  ),
];

export const keyShareFrames = [
  on("keys.share", (change, connection, frame) => shareKeys(change, connection, frame.shares)),

  on("keys.request", (change, connection, frame) => {
    for (const request of frame.requests) requestKey(change, connection, request);
  }),

  on("keys.ack", ({ store }, { deviceId }, { ids }) => {
    // Shares and requests are acknowledged by the same frame, so each id is tried in both tables.
    // The device condition keeps a device from deleting what waits for another.
    for (const id of ids) {
      store.run("delete from key_shares where id = ? and to_device = ?", id, deviceId);
      store.run("delete from key_requests where id = ? and to_device = ?", id, deviceId);
    }
  }),
];

/** What waits for a device that comes back. It needs the keys before the messages that they open. */
export function pendingKeyFrames(store: Store, deviceId: string): ServerFrame[] {
  // The ids are made from the time, so ordering by them gives the oldest first. The row's id is
  // spread last and wins over an id inside the stored JSON.
  const shares = store
    .all<{ id: string; share: string }>(
      "select id, share from key_shares where to_device = ? order by id",
      deviceId,
    )
    .map(({ id, share }): PendingShare => ({ ...JSON.parse(share), id }));
  const requests = store
    .all<{ id: string; request: string }>(
      "select id, request from key_requests where to_device = ? order by id",
      deviceId,
    )
    .map(({ id, request }): PendingKeyRequest => ({ ...JSON.parse(request), id }));
  // Shares come before requests, and an empty list adds no frame.
  return [
    ...inParts(shares).map((part): ServerFrame => ({ type: "keys", shares: part })),
    ...inParts(requests).map((part): ServerFrame => ({ type: "keys.requested", requests: part })),
  ];
}

/**
 * Serves both the HTTP endpoint and the socket frame. The names are checked for the whole list
 * before anything is stored, so one wrong share refuses them all.
 */
function shareKeys(change: Change, { userId, deviceId }: Asker, shares: SealedShare[]) {
  // In another device's name, a share would take the place of the real one.
  if (shares.some(({ su, sd }) => su !== userId || sd !== deviceId)) {
    throw new Failure("bad_request", MESSAGES.notAllowed);
  }
  for (const share of shares) {
    // A device may have signed out since the sender listed it; an error would hold back the message.
    if (!change.store.first("select 1 from devices where id = ?", share.to)) continue;
    const id = uuidv7(change.now);
    change.store.put("key_shares", { id, to_device: share.to, share: JSON.stringify(share) });
    // The frame carries the id of the stored row, as the acknowledgement deletes by it.
    change.toDevice(share.to, { type: "keys", shares: [{ ...share, id }] });
  }
}

/**
 * Stores the request for the device that made the key and sends it there. The asker has to be a
 * member of the conversation.
 */
function requestKey(change: Change, { userId, deviceId }: Asker, request: KeyRequest) {
  const { conversationId, senderDeviceId, keyId } = request;
  memberIn(change.store, conversationId, userId);
  const isSender = change.store.first(
    `select 1 from devices join members using (user_id) where devices.id = ? and conversation_id = ?`,
    senderDeviceId,
    conversationId,
  );
  // A device whose owner is not in the conversation gets no request, and the asker is told nothing
  // of it.
  if (!isSender) return;
  const pending = {
    conversationId,
    fromUserId: userId,
    fromDeviceId: deviceId,
    keyId,
    fromIteration: firstIterationSeen(change.store, userId, request),
  };
  const id = uuidv7(change.now);
  change.store.put("key_requests", {
    id,
    to_device: senderDeviceId,
    from_device: deviceId,
    key_id: keyId,
    request: JSON.stringify(pending),
  });
  change.toDevice(senderDeviceId, { type: "keys.requested", requests: [{ ...pending, id }] });
}

/** Where the asker's part of a sender key begins: whoever joined later must not open what came before. */
function firstIterationSeen(
  store: Store,
  userId: string,
  { conversationId, senderDeviceId, keyId }: KeyRequest,
) {
  // Takes the lowest iteration among the messages that lie in one of the user's membership spans;
  // a span without an end is still open. If a key sealed iterations 0, 5 and 6 and the user joined
  // after the first, the result is 5.
  const row = store.first<{ first: number | null }>(
    `select min(iteration) as first from envelopes join spans using (conversation_id)
     where device_id = ? and key_id = ? and conversation_id = ? and user_id = ?
     and message_seq >= from_seq and (to_seq is null or message_seq <= to_seq)`,
    senderDeviceId,
    keyId,
    conversationId,
    userId,
  );
  // An aggregate gives a row even when no message matches, with null in it. Iteration 0 is a real
  // result, which ?? keeps.
  return row?.first ?? undefined;
}

/**
 * With 130 items the parts hold 64, 64 and 2.
 */
function inParts<Item>(items: Item[]): Item[][] {
  const parts: Item[][] = [];
  for (let start = 0; start < items.length; start += SHARES_PER_FRAME) {
    parts.push(items.slice(start, start + SHARES_PER_FRAME));
  }
  return parts;
}
