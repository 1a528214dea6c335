import { and, isNull } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { note, noted } from "../db/notes";
import { senderKeys } from "../db/schema/encryption";
import { sha256, utf8 } from "./primitives";

/**
 * Where some phones have a second process of the app that opens sealed notifications, it finds the keys of others
 * here. Android's pushes are opened by the app itself, so no store is set there, and nothing is ever copied.
 */
export interface SharedKeyStore {
  write(file: string, text: string): void;
  clear(): void;
}

const WRITTEN = "sharedKeysWritten";

let store: SharedKeyStore | null = null;
/** What each file holds, so that only changes are written. */
let written: Record<string, string> | null = null;

export function setSharedKeyStore(next: SharedKeyStore | null) {
  store = next;
  written = null;
}

/** Of all chats, unless some are named. It never fails: messages can do without. */
export function mirrorSenderKeys(db: AppDatabase, conversationIds?: readonly string[]) {
  if (!store || conversationIds?.length === 0) return;
  try {
    written ??= readWritten(db);
    const ofChats = conversationIds && oneOf(senderKeys.conversationId, conversationIds);
    const keys = db
      .select()
      .from(senderKeys)
      .where(and(isNull(senderKeys.signingSecret), ofChats))
      .all();
    let hasWritten = false;
    try {
      for (const key of keys) {
        const file = sharedKeyFile(key.conversationId, key.senderDeviceId, key.keyId);
        const text = JSON.stringify({
          v: 1,
          su: key.senderUserId,
          it: key.baseIteration,
          ck: key.baseChainKey,
          sp: key.signingPublic,
        });
        const fingerprint = hashOf(text).slice(0, 16);
        if (written[file] === fingerprint) continue;
        store.write(file, text);
        written[file] = fingerprint;
        hasWritten = true;
      }
    } finally {
      if (hasWritten) saveWritten(db, written);
    }
  } catch {
    // The next keys bring these along.
  }
}

export function forgetSharedKeys() {
  written = {};
  try {
    store?.clear();
  } catch {
    // Without the account, they open nothing new.
  }
}

/** The same on every device, and tells nothing of the chat. */
export function sharedKeyFile(conversationId: string, senderDeviceId: string, keyId: string): string {
  return `${hashOf([conversationId, senderDeviceId, keyId].join("\0"))}.json`;
}

function hashOf(text: string): string {
  return Array.from(sha256(utf8(text)), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

function readWritten(db: AppDatabase): Record<string, string> {
  const written = noted(db, WRITTEN);
  try {
    return { ...JSON.parse(written ?? "{}") };
  } catch {
    return {};
  }
}

function saveWritten(db: AppDatabase, record: Record<string, string>) {
  note(db, WRITTEN, JSON.stringify(record));
}
