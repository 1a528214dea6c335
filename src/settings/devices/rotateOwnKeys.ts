import { retireOwnKeys } from "../../crypto/core";
import type { AppDatabase } from "../../db/connection";
import { conversations } from "../../db/schema/chats";

/** After a device was signed out: what is sent from now on is sealed with keys that it never gets. */
export function rotateOwnKeys(db: AppDatabase) {
  db.transaction((tx) => {
    for (const { id } of tx.select({ id: conversations.id }).from(conversations).all()) retireOwnKeys(db, id);
  });
}
