/*
 * Exports a chat as a text file, or as a zip archive with its media. First the missing history is
 * fetched into the database, then the ids of the newest messages are fixed, and everything after
 * that reads the messages again in batches by these ids. Generators hand the text on piece by
 * piece, so a long chat is never in memory as a whole. Each run writes into its own folder, listed
 * in `beingFilled` until it ends, which keeps `removeExports` of another run away from it. The
 * abort signal is checked between steps and ends the run with an error.
 */
import { and, asc, count, desc, eq, isNotNull } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import { attachmentsOf } from "../../db/contentMedia";
import { conversationTitle, getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import type { Message } from "../../db/messageQueries";
import { allMemberIds, listUsers } from "../../db/peopleQueries";
import { messages } from "../../db/schema/chats";
import { beingFilled, SHARE_DIR } from "../../media-pipeline/mediaCache";
import { isViewOnce } from "../../media-pipeline/viewOnce";
import { uuidv7 } from "../../model/ids";
import { LIMITS } from "../../model/limits";
import type { FilePlace, FileWriting } from "../../platform/fileContracts";
import { fileStore } from "../../platform/fileStore";
import { takingTurns } from "../../stickers/turns";
import type { SyncEngine } from "../../sync/engine";
import { chatHeading, type ExportedMedia, messageLine, type Readers } from "./chatText";
import { exportBaseName } from "./exportNames";
import { MediaEntries } from "./MediaEntries";
import { ZipWriter } from "./ZipWriter";

const EXPORT_MAX_MESSAGES = 10_000;
/**
 * Enough if every page came full. It also bounds the loop when pages bring little that counts,
 * such as hidden messages.
 */
const MOST_PAGES = EXPORT_MAX_MESSAGES / LIMITS.HISTORY_PAGE_SIZE;
const LOOK_AGAIN_MS = 200;
/** All of them at once could fill a phone's memory. */
const READ_AT_ONCE = 200;

export type ExportProgress =
  { stage: "history"; messages: number } | { stage: "media"; done: number; total: number };

interface ExportOptions {
  conversationId: string;
  meId: string;
  withMedia: boolean;
  onProgress: (progress: ExportProgress) => void;
  signal: AbortSignal;
}

interface ExportedChat {
  place: FilePlace;
  mimeType: string;
  title: string;
}

type Engine = Pick<SyncEngine, "loadOlderHistory" | "state">;

interface ChatToExport {
  title: string;
  /** Of its messages, oldest first. */
  ids: string[];
  isOlderLeft: boolean;
  readers: Readers;
}

/**
 * Writes a chat into a file that any program reads: it is sealed no longer. Null for a chat that this phone doesn't
 * have. Once the signal stops it, it fails, and leaves nothing behind.
 */
export async function exportChat(
  db: AppDatabase,
  engine: Engine,
  options: ExportOptions,
): Promise<ExportedChat | null> {
  await loadHistory(db, engine, options);
  // The signal may have stopped during the last page, after which `loadHistory` returns without
  // looking.
  options.signal.throwIfAborted();
  const chat = chatToExport(db, options);
  if (!chat) return null;

  removeExports();
  const folder = `${SHARE_DIR}/${PREFIX}${uuidv7()}`;
  // Comes before the first write and without an await since the clearing, so no other run can find
  // the folder unlisted.
  beingFilled.add(folder);
  try {
    const write = options.withMedia ? writeArchive : writeText;
    const file = await write(db, chat, folder, options);
    // An abort after the last turn of the writing would otherwise still hand out a file. Thrown
    // inside the `try`, it has the folder deleted.
    options.signal.throwIfAborted();
    return { ...file, title: chat.title };
  } catch (error) {
    fileStore.delete(folder);
    throw error;
  } finally {
    beingFilled.delete(folder);
  }
}

async function loadHistory(db: AppDatabase, engine: Engine, options: ExportOptions) {
  const { conversationId, onProgress, signal } = options;
  const tellStored = () => {
    // Every report checks the signal first, so the wait below ends at the next look, at most about
    // `LOOK_AGAIN_MS` later.
    signal.throwIfAborted();
    const stored =
      db.select({ count: count() }).from(messages).where(isTaken(conversationId)).get()?.count ?? 0;
    onProgress({ stage: "history", messages: stored });
    return stored;
  };
  // What came while the phone was away would be missing at the end.
  while (engine.state === "syncing") {
    tellStored();
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
  }
  for (let page = 0; page < MOST_PAGES; page++) {
    // Counts before it fetches: a chat that already has enough messages here asks the server for
    // nothing. False from the engine ends the loop as well.
    if (tellStored() >= EXPORT_MAX_MESSAGES || !(await engine.loadOlderHistory(conversationId))) return;
  }
}

function chatToExport(db: AppDatabase, { conversationId, meId }: ExportOptions): ChatToExport | null {
  const chat = getConversation(db, conversationId);
  if (!chat) return null;
  const usersById = new Map(listUsers(db).map((user) => [user.id, user]));
  // One more than is exported: if 10,001 rows come back, something older is left out, and no
  // second query is needed to know it. The newest come first so that the limit drops the oldest;
  // the ids are turned round below.
  const newest = db
    .select({ id: messages.id })
    .from(messages)
    .where(isTaken(conversationId))
    .orderBy(desc(messages.seq))
    .limit(EXPORT_MAX_MESSAGES + 1)
    .all();
  const ids = newest.slice(0, EXPORT_MAX_MESSAGES).map(({ id }) => id);
  return {
    title: conversationTitle(chat, allMemberIds(db, conversationId), usersById, meId),
    ids: ids.reverse(),
    isOlderLeft: newest.length > ids.length || !chat.historyComplete,
    readers: { usersById, meId },
  };
}

/** What the service has numbered and the chat shows, deleted messages too. */
function isTaken(conversationId: string) {
  return and(
    eq(messages.conversationId, conversationId),
    isNotNull(messages.seq),
    eq(messages.hiddenLocally, false),
  );
}

async function writeText(db: AppDatabase, chat: ChatToExport, folder: string, { signal }: ExportOptions) {
  const place = `${folder}/${exportBaseName(chat.title)}.txt`;
  const giveTurn = turnsUntil(signal);
  await writeFile(place, async (file) => {
    for (const piece of textOf(db, chat)) {
      await file.append(piece);
      await giveTurn();
    }
  });
  return { place, mimeType: "text/plain" };
}

async function writeArchive(
  db: AppDatabase,
  chat: ChatToExport,
  folder: string,
  { onProgress, signal }: ExportOptions,
) {
  const place = `${folder}/${exportBaseName(chat.title)}.zip`;
  const giveTurn = turnsUntil(signal);
  // The order inside matters: the text comes after the files, because only then is it known which
  // of them got in and under what names.
  await writeFile(place, async (file) => {
    const zip = new ZipWriter(file, giveTurn);
    const entries = new MediaEntries(zip, `${folder}/download`, giveTurn);
    const media = new Map<string, ExportedMedia>();
    const ids: string[] = [];
    // A first pass, only to know the total for the progress. It keeps the ids and not the
    // messages, which are read again below.
    for (const some of messagesOf(db, chat.ids)) {
      ids.push(...some.filter(hasMedia).map(({ id }) => id));
      await giveTurn();
    }
    for (const some of messagesOf(db, ids)) {
      for (const message of some) {
        onProgress({ stage: "media", done: media.size, total: ids.length });
        // `media` grows by one for each message, also when none of its files could be had, so its
        // size serves as the count of those done.
        media.set(message.id, await entries.add(message));
      }
    }
    await zip.addDeflated("chat.txt", textOf(db, chat, media));
    await zip.finish();
  });
  return { place, mimeType: "application/zip" };
}

/**
 * Deleted and view-once messages add no file. They get no entry in `media` either, so their lines
 * don't say "not included".
 */
function hasMedia({ kind, content, deletedAt }: Message): boolean {
  return deletedAt === null && !isViewOnce(kind) && attachmentsOf(content).length > 0;
}

/**
 * Yields the heading and then one piece for each batch, encoded. Without `media`, as in the plain
 * text export, the lines say nothing about files.
 */
function* textOf(db: AppDatabase, chat: ChatToExport, media?: ReadonlyMap<string, ExportedMedia>) {
  const encoder = new TextEncoder();
  yield encoder.encode(chatHeading(chat.title, chat.ids.length, chat.isOlderLeft));
  for (const some of messagesOf(db, chat.ids)) {
    const lines = some.map((message) => messageLine(message, chat.readers, media?.get(message.id)));
    yield encoder.encode(lines.join(""));
  }
}

/**
 * Reads in slices: 450 ids give batches of 200, 200 and 50. The ids must be in the order of `seq`,
 * as each query sorts only its own batch. A row that is gone by now is simply left out.
 */
function* messagesOf(db: AppDatabase, ids: readonly string[]): Generator<Message[]> {
  for (let start = 0; start < ids.length; start += READ_AT_ONCE) {
    const some = oneOf(messages.id, ids.slice(start, start + READ_AT_ONCE));
    yield db.select().from(messages).where(some).orderBy(asc(messages.seq)).all();
  }
}

/**
 * Closes the file on success and gives it up on any error, also one from `finish`. The error goes
 * on to `exportChat`, which deletes the folder.
 */
async function writeFile(place: FilePlace, fill: (file: FileWriting) => Promise<void>) {
  const file = await fileStore.write(place);
  try {
    await fill(file);
    await file.finish();
  } catch (error) {
    file.cancel();
    throw error;
  }
}

/** For long work: the screen gets its turn now and then, and the signal can stop it. */
function turnsUntil(signal: AbortSignal) {
  const giveTurn = takingTurns();
  return () => {
    signal.throwIfAborted();
    return giveTurn();
  };
}

/** Each run has a folder of its own: one that was cancelled may still be ending while the next begins. */
const PREFIX = "export-";

/** All that are written. The app that got one reads it when it likes, so it stays until somebody exports again. */
export function removeExports() {
  for (const { name } of fileStore.list(SHARE_DIR)) {
    // A listed name may contain a path: of "export-1/chat.zip" the folder is "export-1", which is
    // the form in which `beingFilled` holds it.
    const folder = `${SHARE_DIR}/${name.split("/", 1)[0]}`;
    if (name.startsWith(PREFIX) && !beingFilled.has(folder)) fileStore.delete(folder);
  }
}
