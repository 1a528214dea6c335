import type { SealedItem } from "../../src/model/itemKeys";
import type { MomentAudience, MomentView } from "../../src/model/moments";
import type { Asker, Change } from "../Change";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import { isBlockBetween } from "../people/blocking";
import type { Store } from "../store";
import { isoTime } from "../times";

/** What everybody is shown alike. */
export type MomentContent = Pick<
  MomentView,
  "kind" | "blobId" | "thumbBlobId" | "width" | "height" | "caption" | "text" | "background"
>;

export type MomentRow = {
  id: string;
  user_id: string;
  audience: MomentAudience;
  content: string;
  /** The words, and what opens the picture, of a sealed one. */
  sealed: string | null;
  created_at: number;
  expires_at: number;
  /** When its author is to be asked for the key next, and was last. */
  ask_at: number | null;
  asked_at: number;
};

export function storedMoment(store: Store, id: string): MomentRow | undefined {
  return store.first<MomentRow>("select * from moments where id = ?", id);
}

/** Whoever may not see it doesn't learn that it is there. */
export function momentFor(store: Store, id: string, userId: string): MomentRow {
  const row = storedMoment(store, id);
  if (!row || !maySee(store, row, userId)) throw notFound();
  return row;
}

export function ownMoment(store: Store, id: string, userId: string): MomentRow {
  const row = momentFor(store, id, userId);
  if (row.user_id !== userId) throw new Failure("forbidden", MESSAGES.notAllowed);
  return row;
}

/** The people who would see a new moment, its author included. */
export function audienceOf(store: Store, userId: string, audience: MomentAudience): string[] {
  const friends = new Set(closeFriendsOf(store, userId));
  return everyone(store).filter(
    (id) =>
      id === userId || ((audience === "everyone" || friends.has(id)) && !isBlockBetween(store, id, userId)),
  );
}

/** The same of one that was posted: who became a close friend since then doesn't see it. */
export function viewersOf(store: Store, row: MomentRow): string[] {
  return everyone(store).filter((id) => maySee(store, row, id));
}

export function closeFriendsOf(store: Store, userId: string): string[] {
  return store
    .all<{ friend_id: string }>("select friend_id from close_friends where user_id = ?", userId)
    .map(({ friend_id }) => friend_id);
}

/** As one device gets it: the key is sealed for it alone, and the counts are for the author. */
export function momentView({ store }: Change, row: MomentRow, { userId, deviceId }: Asker): MomentView {
  const look = store.first<{ emoji: string | null }>(
    "select emoji from moment_views where moment_id = ? and user_id = ?",
    row.id,
    userId,
  );
  const counts = row.user_id === userId ? countsOf(store, row.id) : null;
  return {
    ...(JSON.parse(row.content) as MomentContent),
    id: row.id,
    userId: row.user_id,
    audience: row.audience,
    createdAt: isoTime(row.created_at),
    expiresAt: isoTime(row.expires_at),
    viewed: look !== undefined,
    viewCount: counts?.views ?? null,
    myReaction: look?.emoji ?? null,
    reactionCount: counts?.reactions ?? null,
    ...(row.sealed && { sealed: sealedFor(store, row, deviceId) }),
  };
}

export function countsOf(store: Store, momentId: string) {
  return store.first<{ views: number; reactions: number }>(
    "select count(*) as views, count(emoji) as reactions from moment_views where moment_id = ?",
    momentId,
  )!;
}

function sealedFor(store: Store, row: MomentRow, deviceId: string): MomentView["sealed"] {
  const key = store.first<{ share: string }>(
    "select share from moment_keys where moment_id = ? and to_device = ?",
    row.id,
    deviceId,
  );
  const identity = store.first<{ identity_key: string }>(
    "select identity_key from identity_keys where user_id = ?",
    row.user_id,
  );
  return {
    item: JSON.parse(row.sealed!) as SealedItem,
    key: key ? JSON.parse(key.share) : null,
    identityKey: identity?.identity_key ?? null,
  };
}

export function maySee(store: Store, { id, user_id, audience }: MomentRow, userId: string): boolean {
  if (user_id === userId) return true;
  const isMeant =
    audience === "everyone" ||
    store.first("select 1 from moment_friends where moment_id = ? and friend_id = ?", id, userId);
  return Boolean(isMeant) && !isBlockBetween(store, user_id, userId);
}

function everyone(store: Store): string[] {
  return store
    .all<{ id: string }>("select id from users where deleted_at is null order by id")
    .map(({ id }) => id);
}
