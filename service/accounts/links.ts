import { randomBytes } from "node:crypto";
import { DeviceInfo } from "../../src/model/account";
import {
  LinkApproveRequest,
  LinkClaimRequest,
  type LinkClaimResponse,
  LinkStartRequest,
  type LinkStartResponse,
  type LinkView,
} from "../../src/model/deviceLinks";
import { uuidv7 } from "../../src/model/ids";
import type { Change } from "../Change";
import type { DueWork } from "../dueWork";
import { open, signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import { isoTime } from "../times";
import { addDevice, endDevice, hashOf, noteSeen } from "./devices";
import { meOf } from "./users";

const LIFETIME_MS = 5 * 60 * 1000;
const UNUSED_MS = 30 * 24 * 60 * 60 * 1000;

/** Once approved, it stays as the mark of a linked computer, for as long as that one is signed in. */
type LinkRow = {
  id: string;
  claim_hash: string;
  public_key: string;
  device: string;
  expires_at: number;
  device_id: string | null;
  sealed: string | null;
};

export const linkEndpoints = [
  open("POST /links", LinkStartRequest, (change, _, { body }): LinkStartResponse => {
    const { store, now } = change;
    store.run("delete from links where expires_at <= ? and device_id is null", now);
    // Sealed or not, the account's recovery key is not kept longer than it takes to collect it.
    store.run("update links set sealed = null where expires_at <= ?", now);
    const claim = randomBytes(32).toString("base64url");
    const link: LinkRow = {
      id: uuidv7(now),
      claim_hash: hashOf(claim),
      public_key: body.publicKey,
      device: JSON.stringify(body.device),
      expires_at: now + LIFETIME_MS,
      device_id: null,
      sealed: null,
    };
    store.put("links", link);
    return { linkId: link.id, claim, expiresAt: isoTime(link.expires_at) };
  }),

  signedIn("GET /links/{id}", null, (change, _, { path }): LinkView => {
    const link = openLink(change, path.id);
    const { platform, name } = DeviceInfo.parse(JSON.parse(link.device));
    const expiresAt = isoTime(link.expires_at);
    return { linkId: link.id, publicKey: link.public_key, device: { platform, name }, expiresAt };
  }),

  signedIn("POST /links/{id}/approve", LinkApproveRequest, (change, { userId }, { path, body }) => {
    const link = openLink(change, path.id);
    if (link.device_id) throw new Failure("conflict", MESSAGES.linkUsed);
    const { deviceId } = addDevice(change, userId, DeviceInfo.parse(JSON.parse(link.device)));
    change.store.put("links", {
      ...link,
      expires_at: change.now + LIFETIME_MS, // time to collect it, also when the code was scanned late
      device_id: deviceId,
      sealed: JSON.stringify(body.sealed),
    });
  }),

  // Asked again when an answer got lost, so each has to be the same.
  open("POST /links/{id}/claim", LinkClaimRequest, (change, _, { path, body }): LinkClaimResponse => {
    const link = openLink(change, path.id);
    if (link.claim_hash !== hashOf(body.claim)) throw linkGone();
    if (!link.device_id || !link.sealed) return { status: "waiting" };
    // Made from the claim, the token need not be stored to be told twice.
    const token = hashOf(`token ${body.claim}`);
    const { user_id } = change.store.first<{ user_id: string }>(
      "update devices set token_hash = ? where id = ? returning user_id",
      hashOf(token),
      link.device_id,
    )!;
    const auth = { token, deviceId: link.device_id, user: meOf(change.store, user_id) };
    return { status: "linked", auth, sealed: JSON.parse(link.sealed) };
  }),
];

/** Signs computers out that nobody used for a month. */
export const unusedComputers: DueWork = {
  nextAt(store) {
    const { at } = store.first<{ at: number | null }>(
      "select min(last_seen_at) as at from links join devices on devices.id = device_id",
    )!;
    return at === null ? null : at + UNUSED_MS;
  },
  run(change) {
    const unused = change.store.all<{ id: string; user_id: string }>(
      "select devices.* from links join devices on devices.id = device_id where last_seen_at <= ?",
      change.now - UNUSED_MS,
    );
    for (const { id, user_id } of unused) {
      const isConnected = change.connections.ofDevice(id).length > 0;
      if (isConnected) noteSeen(change, id);
      else endDevice(change, { userId: user_id, deviceId: id });
    }
  },
};

function openLink({ store, now }: Change, id: string): LinkRow {
  const link = store.first<LinkRow>("select * from links where id = ? and expires_at > ?", id, now);
  if (!link) throw linkGone();
  return link;
}

function linkGone() {
  return new Failure("not_found", MESSAGES.linkGone);
}
