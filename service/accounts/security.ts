/*
 * Changes a password or deletes an account, each only after the current password has been given
 * again. Both then sign devices out: a new password spares the device that asked, a deletion
 * spares none. Deleting first undoes what the person takes part in, then removes their rows, and
 * last empties the user row, which itself stays.
 */
import { ChangePasswordRequest, DeleteAccountRequest } from "../../src/model/account";
import type { Change } from "../Change";
import { leaveOtherCall } from "../calls/calling";
import { leaveGroup } from "../chats/leaving";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import { removeMomentsOf } from "../moments/moments";
import type { Store } from "../store";
import { endDevice } from "./devices";
import { hashPassword, matchesPassword } from "./passwords";
import { emptyUser } from "./users";

/** What takes the password again, so that a phone left unlocked is not enough. */
export const securityEndpoints = [
  signedIn("POST /me/password", ChangePasswordRequest, (change, { userId, deviceId }, { body }) => {
    requirePassword(change.store, userId, body.currentPassword);
    change.store.run("update users set password = ? where id = ?", hashPassword(body.newPassword), userId);
    // The asking device is passed as the exception, so the person stays signed in where they made
    // the change.
    endDevices(change, userId, deviceId);
  }),

  signedIn("POST /me/delete", DeleteAccountRequest, (change, { userId }, { body }) => {
    requirePassword(change.store, userId, body.password);
    deleteAccount(change, userId);
  }),
];

/** Messages already sent stay with their readers, and so do direct chats, where nothing can be sent any more. */
function deleteAccount(change: Change, userId: string) {
  const { store } = change;
  // Only groups the person is still in. The list is read in full first, since leaving changes what
  // this query would find.
  const groups = store.all<{ id: string }>(
    `select id from members join conversations on id = conversation_id
     where user_id = ? and left_at is null and kind = 'group'`,
    userId,
  );
  for (const { id } of groups) leaveGroup(change, id, userId, userId);
  leaveOtherCall(change, userId);
  removeMomentsOf(change, userId);
  endDevices(change, userId);
  // The names go into the SQL text, so this has to stay a fixed list, and each table in it needs a
  // user_id column.
  for (const table of ["scheduled", "identity_keys", "backup_identity", "backup_entries", "blocks"]) {
    store.run(`delete from ${table} where user_id = ?`, userId);
  }
  // Last, because it tells everyone about the emptied account; by then the groups, devices and
  // keys are dealt with.
  emptyUser(change, userId);
}

/**
 * Without exceptId the comparison is with null, and that is why it says "is not": "id <> null"
 * would match no row, while "id is not null" matches every device of the user.
 */
function endDevices(change: Change, userId: string, exceptId?: string) {
  const devices = change.store.all<{ id: string }>(
    "select id from devices where user_id = ? and id is not ?",
    userId,
    exceptId,
  );
  for (const { id } of devices) endDevice(change, { userId, deviceId: id });
}

/** Not 401: that one signs a phone out and wipes its data. */
function requirePassword(store: Store, userId: string, password: string) {
  // The row is expected to exist for anyone signed in: deleting an account empties it but doesn't
  // remove it.
  const user = store.first<{ password: string }>("select password from users where id = ?", userId);
  if (!matchesPassword(password, user!.password)) throw new Failure("forbidden", MESSAGES.wrongPassword);
}
