import { uuidv7 } from "../../src/model/ids";
import { LIMITS } from "../../src/model/limits";
import {
  type CloseFriendsResponse,
  CreateMomentRequest,
  type MomentView,
  type MomentViewersResponse,
  ReactMomentRequest,
  SetCloseFriendsRequest,
} from "../../src/model/moments";
import type { Asker, Change } from "../Change";
import type { DueWork } from "../dueWork";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { blobRow, blobView } from "../media/blobs";
import { MESSAGES } from "../messages";
import { isoTime } from "../times";
import { keepMomentKeys } from "./momentKeys";
import {
  audienceOf,
  closeFriendsOf,
  countsOf,
  type MomentContent,
  type MomentRow,
  maySee,
  momentFor,
  momentView,
  ownMoment,
  storedMoment,
  viewersOf,
} from "./momentRows";
import { wantMomentKey } from "./wantedKeys";

export const momentEndpoints = [
  signedIn("POST /moments", CreateMomentRequest, (change, asker, { body }): MomentView => {
    const { store, now } = change;
    const { userId } = asker;
    // Sent again when the answer got lost.
    const known = body.id && storedMoment(store, body.id);
    if (known) {
      if (known.user_id !== userId) throw new Failure("conflict", MESSAGES.notAllowed);
      return momentView(change, known, asker);
    }
    const { running } = store.first<{ running: number }>(
      "select count(*) as running from moments where user_id = ? and expires_at > ?",
      userId,
      now,
    )!;
    if (running >= LIMITS.MAX_ACTIVE_MOMENTS) throw new Failure("conflict", MESSAGES.momentLimit);

    const row: MomentRow = {
      id: body.id ?? uuidv7(now),
      user_id: userId,
      audience: body.audience,
      content: JSON.stringify(contentOf(change, userId, body)),
      sealed: body.sealed ? JSON.stringify(body.sealed.item) : null,
      created_at: now,
      expires_at: now + LIMITS.MOMENT_TTL_MS,
      ask_at: null,
      asked_at: now,
    };
    store.put("moments", row);
    if (body.audience === "close") {
      for (const friend_id of audienceOf(store, userId, "close")) {
        store.put("moment_friends", { moment_id: row.id, friend_id });
      }
    }
    if (body.sealed) keepMomentKeys(change, row, asker, body.sealed.keys);
    show(change, row);
    return momentView(change, row, asker);
  }),

  signedIn("POST /moments/{id}/view", null, (change, { userId }, { path }) =>
    noteView(change, momentFor(change.store, path.id, userId), userId),
  ),

  signedIn("PUT /moments/{id}/reaction", ReactMomentRequest, (change, { userId }, { path, body }) => {
    const row = momentFor(change.store, path.id, userId);
    if (row.user_id === userId) throw new Failure("forbidden", MESSAGES.notAllowed);
    noteView(change, row, userId); // its own request may be slower
    const { emoji } = body;
    const isNew = change.store.run(
      "update moment_views set emoji = ?1 where moment_id = ?2 and user_id = ?3 and emoji is not ?1",
      emoji,
      row.id,
      userId,
    );
    if (!isNew) return;
    const { reactions: reactionCount } = countsOf(change.store, row.id);
    change.toUsers([row.user_id], {
      type: "moment.reacted",
      momentId: row.id,
      ...{ userId, emoji, reactionCount },
    });
  }),

  signedIn("GET /moments/{id}/views", null, ({ store }, { userId }, { path }): MomentViewersResponse => {
    const { id } = ownMoment(store, path.id, userId);
    const views = store.all<{ user_id: string; viewed_at: number; emoji: string | null }>(
      "select * from moment_views where moment_id = ? order by viewed_at desc",
      id,
    );
    return {
      viewers: views.map(({ user_id, viewed_at, emoji }) => ({
        userId: user_id,
        viewedAt: isoTime(viewed_at),
        emoji,
      })),
    };
  }),

  signedIn("DELETE /moments/{id}", null, (change, { userId }, { path }) =>
    removeMoment(change, ownMoment(change.store, path.id, userId)),
  ),

  signedIn("GET /me/close-friends", null, ({ store }, { userId }): CloseFriendsResponse => {
    return { userIds: closeFriendsOf(store, userId) };
  }),

  signedIn("PUT /me/close-friends", SetCloseFriendsRequest, ({ store }, { userId }, { body }) => {
    store.run("delete from close_friends where user_id = ?", userId);
    for (const friendId of body.userIds) {
      const isSomebody = store.first("select 1 from users where id = ?", friendId);
      if (isSomebody && friendId !== userId) {
        store.put("close_friends", { user_id: userId, friend_id: friendId });
      }
    }
    return { userIds: closeFriendsOf(store, userId) };
  }),
];

/** Phones notice by themselves when one is over. */
export const momentExpiry: DueWork = {
  nextAt: (store) => store.first<{ at: number | null }>("select min(expires_at) as at from moments")!.at,
  run(change) {
    const over = change.store.all<MomentRow>("select * from moments where expires_at <= ?", change.now);
    for (const row of over) forget(change, row);
  },
};

/** All that this device may show. */
export function momentsFor(change: Change, asker: Asker): MomentView[] {
  const rows = change.store.all<MomentRow>(
    "select * from moments where expires_at > ? order by created_at",
    change.now,
  );
  return rows
    .filter((row) => maySee(change.store, row, asker.userId))
    .map((row) => shownTo(change, row, asker));
}

/** What the work takes out of two people's sight also leaves their phones, and what it brings back comes again. */
export function watchMomentsBetween<Result>(
  change: Change,
  [one, other]: [string, string],
  work: () => Result,
): Result {
  const seen = () => [...seenOf(change, one, other), ...seenOf(change, other, one)];
  const before = seen();
  const result = work();
  const after = seen();
  const isIn = (list: SeenMoment[], { row }: SeenMoment) => list.some((moment) => moment.row.id === row.id);
  for (const { row, viewerId } of before.filter((moment) => !isIn(after, moment))) {
    change.toUsers([viewerId], { type: "moment.removed", momentId: row.id, userId: row.user_id });
  }
  for (const { row, viewerId } of after.filter((moment) => !isIn(before, moment))) {
    showTo(change, row, viewerId);
  }
  return result;
}

/** With the account. */
export function removeMomentsOf(change: Change, userId: string) {
  const rows = change.store.all<MomentRow>("select * from moments where user_id = ?", userId);
  for (const row of rows) removeMoment(change, row);
  change.store.run("delete from close_friends where ?1 in (user_id, friend_id)", userId);
}

function contentOf(change: Change, userId: string, body: CreateMomentRequest): MomentContent {
  const { kind, blobId = null, caption, text = null, background = null, sealed } = body;
  const blob = blobId && blobRow(change.store, blobId);
  // It is deleted with the moment.
  if (blob && blob.user_id !== userId) throw new Failure("forbidden", MESSAGES.notAllowed);
  const { width = null, height = null, thumbBlobId = null } = blob && !sealed ? blobView(blob) : {};
  return { kind, blobId, thumbBlobId, width, height, caption: caption || null, text, background };
}

interface SeenMoment {
  row: MomentRow;
  viewerId: string;
}

function seenOf({ store, now }: Change, authorId: string, viewerId: string): SeenMoment[] {
  return store
    .all<MomentRow>("select * from moments where user_id = ? and expires_at > ?", authorId, now)
    .filter((row) => maySee(store, row, viewerId))
    .map((row) => ({ row, viewerId }));
}

function show(change: Change, row: MomentRow) {
  for (const userId of viewersOf(change.store, row)) showTo(change, row, userId);
}

function showTo(change: Change, row: MomentRow, userId: string) {
  const devices = change.store.all<{ id: string }>("select id from devices where user_id = ?", userId);
  for (const { id: deviceId } of devices) {
    change.toDevice(deviceId, {
      type: "moment.posted",
      moment: shownTo(change, row, { userId, deviceId }),
    });
  }
}

function shownTo(change: Change, row: MomentRow, asker: Asker): MomentView {
  const view = momentView(change, row, asker);
  if (view.sealed && !view.sealed.key) wantMomentKey(change, row, asker.deviceId);
  return view;
}

function noteView(change: Change, row: MomentRow, userId: string) {
  if (row.user_id === userId) return;
  const isFirst = change.store.run(
    "insert or ignore into moment_views (moment_id, user_id, viewed_at) values (?, ?, ?)",
    row.id,
    userId,
    change.now,
  );
  if (!isFirst) return;
  change.toUsers([row.user_id], {
    type: "moment.viewed",
    momentId: row.id,
    viewerId: userId,
    viewedAt: change.time,
  });
}

function removeMoment(change: Change, row: MomentRow) {
  const viewers = viewersOf(change.store, row);
  forget(change, row);
  change.toUsers(viewers, { type: "moment.removed", momentId: row.id, userId: row.user_id });
}

/** Its picture goes too. */
function forget(change: Change, row: MomentRow) {
  const { blobId } = JSON.parse(row.content) as MomentContent;
  change.store.run("delete from moments where id = ?", row.id);
  if (!blobId) return;
  change.store.run("delete from blobs where id = ?", blobId);
  change.afterwards(() => change.store.files.remove(blobId));
}
