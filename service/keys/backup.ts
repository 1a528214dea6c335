/*
 * Keeps a user's key backup, an identity item and a list of entries, as JSON text, and hands it
 * back in pages ordered by entry id. The identity comes along with each page.
 */
import { type BackupEntry, type KeyBackupPage, PutKeyBackupInput } from "../../src/model/keys";
import { signedIn } from "../endpoint";

const PAGE_SIZE = 500;

export const keyBackupEndpoints = [
  signedIn("GET /keys/backup", null, ({ store }, { userId }, { query }): KeyBackupPage => {
    const identity = store.first<{ item: string }>(
      "select item from backup_identity where user_id = ?",
      userId,
    );
    // One row more than a page tells whether anything follows. With 501 rows, 500 are sent and the
    // cursor is the 500th id, after which the next query starts; with exactly 500, the cursor is
    // null.
    const entries = store
      .all<{ entry: string }>(
        "select entry from backup_entries where user_id = ? and id > ? order by id limit ?",
        userId,
        query.cursor ?? "",
        PAGE_SIZE + 1,
      )
      .map(({ entry }): BackupEntry => JSON.parse(entry));
    const page = entries.slice(0, PAGE_SIZE);
    return {
      identity: identity ? JSON.parse(identity.item) : null,
      entries: page,
      nextCursor: entries.length > PAGE_SIZE ? page[PAGE_SIZE - 1].id : null,
    };
  }),

  signedIn("PUT /keys/backup", PutKeyBackupInput, ({ store }, { userId }, { body }) => {
    if (body.identity) store.put("backup_identity", { user_id: userId, item: JSON.stringify(body.identity) });
    for (const entry of body.entries ?? []) {
      store.put("backup_entries", { user_id: userId, id: entry.id, entry: JSON.stringify(entry) });
    }
  }),
];
