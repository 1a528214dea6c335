/*
 * Starts, ends and lists live shares, of which a person has one per chat. Starting replaces the
 * row in `live_shares`; a stop, an expiry, a departure and a sign-out all end in `endShares`. Both
 * paths run inside `watchPositions`, so that whoever loses sight is told and readable positions
 * don't stay behind. The chat's devices hear of a start through `tellOfShare`.
 */
import { StartLiveShareRequest } from "../../src/model/location";
import type { LiveShareView } from "../../src/model/views";
import type { Asker, Change } from "../Change";
import { currentMemberIds, memberIn } from "../chats/membership";
import type { DueWork } from "../dueWork";
import { signedIn } from "../endpoint";
import { notFound } from "../failure";
import { refuseUnreachable } from "../people/blocking";
import { keepLiveKeys } from "./liveKeys";
import { watchPositions } from "./positions";
import { type ShareRow, shareOf, sharesBy, shareView } from "./shareRows";
import { shownTo, tellOfShare } from "./tellOfShare";

const MINUTE_MS = 60_000;

export const sharingEndpoints = [
  signedIn("PUT /conversations/{id}/live-location", StartLiveShareRequest, (change, asker, question) => {
    const { path, body } = question;
    const { store, now } = change;
    refuseUnreachable(store, memberIn(store, path.id, asker.userId).chat, asker.userId);
    return watchPositions(change, [asker.userId], () => {
      // Deleted rather than updated, so that the last sealed position and the pending request for
      // keys don't pass to the new share.
      store.run("delete from live_shares where conversation_id = ? and user_id = ?", path.id, asker.userId);
      // 15 minutes give `now` + 900,000 ms, and null gives a share without an end.
      store.put("live_shares", {
        conversation_id: path.id,
        user_id: asker.userId,
        device_id: asker.deviceId,
        started_at: now,
        expires_at: body.minutes === null ? null : now + body.minutes * MINUTE_MS,
        key_id: body.sealed?.keyId,
      });
      const row = shareOf(store, path.id, asker.userId)!;
      // Before the telling, which looks up each device's key: the other way round, devices would
      // get null and the sharer would be asked for keys just sent.
      if (body.sealed) keepLiveKeys(change, row, asker, body.sealed.keys);
      tellOfShare(change, row, asker.deviceId);
      return shareView(store, row, asker);
    });
  }),

  signedIn("DELETE /conversations/{id}/live-location", null, (change, { userId }, { path }) => {
    // Looked up by person and not by device, so any of their devices can stop the share.
    const row = shareOf(change.store, path.id, userId);
    if (!row) throw notFound();
    endShares(change, [row]);
  }),
];

/** Over by themselves. */
export const shareExpiry: DueWork = {
  // `min` passes over nulls and yields one row even for an empty table, so null means that nothing
  // is due.
  nextAt: (store) => store.first<{ at: number | null }>("select min(expires_at) as at from live_shares")!.at,
  run(change) {
    // In SQL a comparison with null isn't true, so shares without an end are never picked.
    const over = change.store.all<ShareRow>("select * from live_shares where expires_at <= ?", change.now);
    if (over.length > 0) endShares(change, over);
  },
};

/** All that this device hears of in its chats. */
export function liveSharesFor(change: Change, asker: Asker): LiveShareView[] {
  const rows = change.store.all<ShareRow>(
    `select live_shares.* from live_shares join members using (conversation_id)
     where members.user_id = ? and left_at is null and (expires_at is null or expires_at > ?)`,
    asker.userId,
    change.now,
  );
  // Not a mere listing: a sealed share whose key this device lacks may also have its sharer asked
  // for it.
  return rows.map((row) => shownTo(change, row, asker));
}

/** Whoever leaves a chat, signs the device out or deletes the account shares nothing with it any more. */
export function endSharesOf(
  change: Change,
  userId: string,
  of: { conversationId?: string; deviceId?: string } = {},
) {
  // A filter left out is compared with the row's own value and so fits. `{ deviceId }` ends that
  // device's shares in all chats, and `{}` ends all of the person's.
  const ended = sharesBy(change.store, userId).filter(
    ({ conversation_id, device_id }) =>
      (of.conversationId ?? conversation_id) === conversation_id && (of.deviceId ?? device_id) === device_id,
  );
  if (ended.length > 0) endShares(change, ended);
}

/**
 * Finds shares by way of `members`, so the newcomer has to be entered there first.
 */
export function tellNewcomerOfShares(change: Change, conversationId: string, userId: string) {
  const devices = change.store.all<{ id: string }>("select id from devices where user_id = ?", userId);
  for (const { id: deviceId } of devices) {
    const shares = liveSharesFor(change, { userId, deviceId });
    for (const share of shares) {
      if (share.conversationId === conversationId)
        change.toDevice(deviceId, { type: "live.share", ...share });
    }
  }
}

/** For work that changes who is in the chat. */
export function watchPositionsIn(change: Change, conversationId: string, work: () => unknown) {
  // Read before the work, which may itself end some of these shares.
  const sharers = change.store.all<{ user_id: string }>(
    "select user_id from live_shares where conversation_id = ?",
    conversationId,
  );
  watchPositions(
    change,
    sharers.map(({ user_id }) => user_id),
    work,
  );
}

function endShares(change: Change, rows: ShareRow[]) {
  for (const { conversation_id: conversationId, user_id: userId } of rows) {
    // The row is deleted inside, so that its watchers still count in the comparison's first half.
    watchPositions(change, [userId], () => {
      change.store.run(
        "delete from live_shares where conversation_id = ? and user_id = ?",
        conversationId,
        userId,
      );
      // The sharer may have left the chat already and is added by hand. The set keeps them from
      // being told twice.
      const members = new Set([...currentMemberIds(change.store, conversationId), userId]);
      change.toUsers(members, { type: "live.unshare", userId, conversationId });
    });
  }
}
