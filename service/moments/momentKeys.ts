/*
 * Lets the author of a sealed moment hand its key to the devices of those who may see it. The
 * author first asks who the audience is and whether all have keys, later asks which devices have a
 * share already, and then posts the missing ones. keepMomentKeys checks and stores the shares, and
 * only those it kept are sent on to their devices.
 */
import { type ItemKeyShare, ShareItemKeysRequest } from "../../src/model/itemKeys";
import { MomentAudience } from "../../src/model/moments";
import type { MomentAudienceResponse, MomentKeysResponse } from "../../src/model/serverFrames";
import type { Asker, Change } from "../Change";
import { signedIn } from "../endpoint";
import { checked, Failure, notFound } from "../failure";
import { keysOf } from "../keys/publishedKeys";
import { waitingForKeys } from "../keys/readiness";
import { MESSAGES } from "../messages";
import { audienceOf, type MomentRow, ownMoment, viewersOf } from "./momentRows";

export const momentKeyEndpoints = [
  signedIn("GET /moments/audience", null, ({ store }, { userId }, { query }): MomentAudienceResponse => {
    const people = audienceOf(store, userId, checked(MomentAudience, query.audience));
    const waitingFor = waitingForKeys(store, people);
    return { sealable: waitingFor.length === 0, waitingFor, members: keysOf(store, people) };
  }),

  signedIn("GET /moments/{id}/keys", null, ({ store }, { userId }, { path }): MomentKeysResponse => {
    const row = sealedMoment(ownMoment(store, path.id, userId));
    const holders = store.all<{ to_device: string }>(
      "select to_device from moment_keys where moment_id = ?",
      row.id,
    );
    // The device that made the moment has the key without needing a share, so it is added to the
    // holders by hand.
    const maker = JSON.parse(row.sealed).dv;
    return {
      members: keysOf(store, viewersOf(store, row)),
      have: [maker, ...holders.map(({ to_device }) => to_device)],
    };
  }),

  signedIn("POST /moments/{id}/keys", ShareItemKeysRequest, (change, asker, { path, body }) => {
    // ownMoment lets only the author through; a moment that isn't sealed then counts as not found.
    const row = sealedMoment(ownMoment(change.store, path.id, asker.userId));
    const receivers = keepMomentKeys(change, row, asker, body.keys);
    for (const key of receivers) {
      change.toDevice(key.to, { type: "moment.key", momentId: row.id, userId: row.user_id, key });
    }
  }),
];

/** Answers those whose devices may still have them: somebody may have signed out or been blocked meanwhile. */
export function keepMomentKeys(
  { store }: Change,
  row: MomentRow,
  { userId, deviceId }: Asker,
  keys: ItemKeyShare[],
): ItemKeyShare[] {
  const keyId = JSON.parse(row.sealed!).sk;
  // Each share must name the asking person, the asking device and this moment's key. A single
  // wrong one refuses the whole list before anything is stored.
  const isTheirs = keys.every(({ su, sd, sk }) => su === userId && sd === deviceId && sk === keyId);
  if (!isTheirs) throw new Failure("forbidden", MESSAGES.notAllowed);
  const viewers = new Set(viewersOf(store, row));
  const kept = keys.filter(({ to }) => {
    // A share for an unknown device, or for one whose owner may not see the moment, is dropped
    // without an error.
    const device = store.first<{ user_id: string }>("select user_id from devices where id = ?", to);
    return device && viewers.has(device.user_id);
  });
  for (const key of kept) {
    store.put("moment_keys", { moment_id: row.id, to_device: key.to, share: JSON.stringify(key) });
  }
  return kept;
}

/**
 * Carries the null check into the type, so callers can parse sealed straight away.
 */
function sealedMoment(row: MomentRow): MomentRow & { sealed: string } {
  const { sealed } = row;
  if (sealed === null) throw notFound();
  return { ...row, sealed };
}
