import { ne } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import { shrinkFiles } from "../db/erasing";
import type { AppDatabase } from "../db/handle";
import { forgetNotes, note } from "../db/notes";
import {
  conversationMembers,
  conversations,
  messages,
  pins,
  reactions,
  users,
  viewOnceOpens,
} from "../db/schema/chats";
import {
  chatReaders,
  identityKeys,
  liveKeys,
  momentSeals,
  restoredMarks,
  sealedReactions,
  senderKeyShares,
  senderKeys,
} from "../db/schema/encryption";
import {
  friendLocations,
  liveShares,
  moments,
  ownShares,
  planExpenses,
  planItems,
  plans,
} from "../db/schema/places";
import { kv, mediaCache, outbox, pendingUploads, scheduledMessages } from "../db/schema/queues";
import { ftsClear } from "../db/search";
import { LANGUAGE_KEY } from "../foundation/languageKey";

/** What refers to another table's rows goes first. Earlier versions of messages go with them, by a trigger. */
const TABLES: readonly SQLiteTable[] = [
  liveKeys,
  momentSeals,
  sealedReactions,
  reactions,
  pins,
  planExpenses,
  planItems,
  plans,
  moments,
  messages,
  outbox,
  pendingUploads,
  mediaCache,
  conversationMembers,
  conversations,
  friendLocations,
  liveShares,
  ownShares,
  scheduledMessages,
  senderKeys,
  senderKeyShares,
  chatReaders,
  identityKeys,
  users,
  viewOnceOpens,
  restoredMarks,
];

/** Until the files have shrunk, too: after a crash or on a full disk, the next wipe finds this and makes up for it. */
const UNSHRUNK = "unshrunk";

/** All that the database holds of an account, or nothing when that fails. The language is the phone's. */
export function clearLocalData(db: AppDatabase) {
  const hadRows = db.transaction((tx) => {
    const isAccounts = ne(kv.key, LANGUAGE_KEY);
    const deletions = [...TABLES.map((table) => tx.delete(table)), tx.delete(kv).where(isAccounts)];
    const rows = deletions.reduce((count, deletion) => count + deletion.run().changes, 0);
    if (rows === 0) return false;
    ftsClear(tx);
    note(tx, UNSHRUNK);
    return true;
  });
  // Each start without an account comes here, also the very first one, with somebody waiting for it.
  if (hadRows && shrinkFiles(db)) forgetNotes(db, UNSHRUNK);
}
