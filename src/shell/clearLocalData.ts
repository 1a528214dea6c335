import { ne } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import { shrinkFiles } from "../db/erasing";
import type { AppDatabase } from "../db/handle";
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

/** All that the database holds of an account, or nothing when that fails. The language is the phone's. */
export function clearLocalData(db: AppDatabase) {
  db.transaction((tx) => {
    for (const table of TABLES) tx.delete(table).run();
    tx.delete(kv).where(ne(kv.key, LANGUAGE_KEY)).run();
    ftsClear(tx);
  });
  shrinkFiles(db);
}
