/*
 * Stores accounts and turns their rows into the two views the app gets: the public one for
 * everybody, and the fuller one with settings for the person alone. Profile and settings are JSON
 * inside the row, so reading parses them and checks the result against the model. Adding, updating
 * and emptying each write first and then send the new public view to everyone.
 */
import { Me, PublicUser, type UpdateMeRequest } from "../../src/model/account";
import type { Change } from "../Change";
import { notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";

type UserRow = {
  id: string;
  username: string;
  password: string;
  profile: string;
  settings: string;
  is_admin: number;
  created_at: number;
  deleted_at: number | null;
};

/** What only the person themselves is told. */
const SETTINGS = {
  pushPreviews: true,
  sendReadReceipts: true,
  reactionPushes: true,
  ringInMutedChats: false,
  sharesPresence: false,
} satisfies Record<Exclude<keyof Me, keyof PublicUser | "isAdmin">, boolean>;

/**
 * Holds no displayName: addUser and emptyUser each add theirs.
 */
const NEW_PROFILE = { avatarBlobId: null, locationSharing: false };

/**
 * Expects the password already hashed, and stores it as given.
 */
export function addUser(change: Change, id: string, username: string, displayName: string, password: string) {
  // Has to be asked before the row is written. The first account becomes the admin; as deleted
  // accounts keep their rows, the table doesn't become empty again through them.
  const isFirst = change.store.first("select 1 from users") === undefined;
  change.store.put("users", {
    id,
    username,
    password,
    profile: JSON.stringify({ ...NEW_PROFILE, displayName }),
    settings: JSON.stringify(SETTINGS),
    is_admin: isFirst,
    created_at: change.now,
  });
  tellOfUser(change, id);
}

/** Leaves of an account what its old messages need. Its username is free again: no name of a person has a "-". */
export function emptyUser(change: Change, id: string) {
  // The id is unique and contains "-", so it can stand in as a username without clashing. An empty
  // password matches nothing in matchesPassword.
  change.store.run(
    `update users set username = id, password = '', profile = ?, settings = ?, is_admin = 0, deleted_at = ?
     where id = ?`,
    JSON.stringify({ ...NEW_PROFILE, displayName: MESSAGES.deletedAccount }),
    JSON.stringify(SETTINGS),
    change.now,
    id,
  );
  tellOfUser(change, id);
}

/**
 * Throws not found for an unknown id. A deleted account still has a view, marked as deleted.
 */
export function publicUser(store: Store, userId: string): PublicUser {
  return toPublic(rowOf(store, userId));
}

/** The app has no other address book: everybody knows everybody. */
export function everyUser(store: Store): PublicUser[] {
  return store.all<UserRow>("select * from users order by created_at, id").map(toPublic);
}

/**
 * Later parts win: isAdmin comes from its column, whatever the settings JSON holds.
 */
export function meOf(store: Store, userId: string): Me {
  const row = rowOf(store, userId);
  return Me.parse({ ...toPublic(row), ...JSON.parse(row.settings), isAdmin: row.is_admin === 1 });
}

export function updateMe(change: Change, userId: string, wanted: UpdateMeRequest) {
  const row = rowOf(change.store, userId);
  const settings = JSON.parse(row.settings);
  const profile = JSON.parse(row.profile);
  for (const [name, value] of Object.entries(wanted)) {
    // Undefined keeps the stored value, whereas null is written, so avatarBlobId: null takes the
    // picture away.
    if (value === undefined) continue;
    // SETTINGS decides which JSON a field belongs to: of { displayName: "Ana", pushPreviews: false
    // }, the first goes to the profile and the second to the settings. A new setting missing from
    // SETTINGS would end up in the profile.
    const record = name in SETTINGS ? settings : profile;
    record[name] = value;
  }
  change.store.run(
    "update users set settings = ?, profile = ? where id = ?",
    JSON.stringify(settings),
    JSON.stringify(profile),
    userId,
  );
  tellOfUser(change, userId);
}

/**
 * Reads the row again, so it must be called after the write. Sends the public view only, even when
 * just a private setting changed.
 */
function tellOfUser(change: Change, userId: string) {
  change.toEveryone({ type: "user.updated", user: publicUser(change.store, userId) });
}

function rowOf(store: Store, userId: string): UserRow {
  const row = store.first<UserRow>("select * from users where id = ?", userId);
  if (!row) throw notFound();
  return row;
}

/**
 * The columns are spread after the profile, so nothing in that JSON can replace the id or
 * username. Parsing throws if the result doesn't fit the model.
 */
function toPublic(row: UserRow): PublicUser {
  return PublicUser.parse({
    ...JSON.parse(row.profile),
    id: row.id,
    username: row.username,
    createdAt: new Date(row.created_at).toISOString(),
    deleted: row.deleted_at !== null,
  });
}
