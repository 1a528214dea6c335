import { z } from "zod";
import type { senderKeys } from "../db/schema/encryption";
import type { BackupEntry } from "../model/keys";
import { Uuid } from "../model/scalars";
import { sha256, toB64, utf8 } from "./primitives";
import { openBackup, sealBackup } from "./recovery";

/** What is backed up of a sender key. The signing secret is not: a restored key opens and never seals. */
export type BackedUpKey = Pick<
  typeof senderKeys.$inferSelect,
  | "conversationId"
  | "senderDeviceId"
  | "senderUserId"
  | "keyId"
  | "baseIteration"
  | "baseChainKey"
  | "signingPublic"
>;

/** What the user marked on a message. */
export interface BackedUpMark {
  messageId: string;
  starredAt: number | null;
  /** Deleted for this user alone. */
  hidden: boolean;
}

const KeyRecord = z.object({
  cv: z.string(),
  sd: z.string(),
  su: z.string(),
  sk: z.string(),
  it: z.int().min(0),
  ck: z.string(),
  sp: z.string(),
});

const MarkRecord = z.object({
  // Cleared notices are marked, too. The next ones can have the same ids, and would be hidden by an old backup.
  m: Uuid,
  s: z.number().nullable().catch(null),
  h: z.boolean().catch(false),
});

export function backupEntryId(conversationId: string, senderDeviceId: string, keyId: string): string {
  return hashed(conversationId, senderDeviceId, keyId);
}

export function markEntryId(messageId: string): string {
  return hashed("mark", messageId);
}

export function sealKeyEntry(recoveryKey: Uint8Array, key: BackedUpKey): BackupEntry {
  const id = backupEntryId(key.conversationId, key.senderDeviceId, key.keyId);
  const record: z.infer<typeof KeyRecord> = {
    cv: key.conversationId,
    sd: key.senderDeviceId,
    su: key.senderUserId,
    sk: key.keyId,
    it: key.baseIteration,
    ck: key.baseChainKey,
    sp: key.signingPublic,
  };
  return { id, ...sealBackup(recoveryKey, "sender-key", id, record) };
}

/** Null unless the entry holds a sender key and stands under that key's own id. */
export function openKeyEntry(recoveryKey: Uint8Array, entry: BackupEntry): BackedUpKey | null {
  const record = KeyRecord.safeParse(opened(recoveryKey, "sender-key", entry)).data;
  if (!record || backupEntryId(record.cv, record.sd, record.sk) !== entry.id) return null;
  return {
    conversationId: record.cv,
    senderDeviceId: record.sd,
    senderUserId: record.su,
    keyId: record.sk,
    baseIteration: record.it,
    baseChainKey: record.ck,
    signingPublic: record.sp,
  };
}

export function sealMarkEntry(recoveryKey: Uint8Array, mark: BackedUpMark): BackupEntry {
  const id = markEntryId(mark.messageId);
  const record: z.infer<typeof MarkRecord> = { m: mark.messageId, s: mark.starredAt, h: mark.hidden };
  return { id, ...sealBackup(recoveryKey, "mark", id, record) };
}

export function openMarkEntry(recoveryKey: Uint8Array, entry: BackupEntry): BackedUpMark | null {
  const record = MarkRecord.safeParse(opened(recoveryKey, "mark", entry)).data;
  if (!record || markEntryId(record.m) !== entry.id) return null;
  return { messageId: record.m, starredAt: record.s, hidden: record.h };
}

function opened(recoveryKey: Uint8Array, kind: string, entry: BackupEntry): unknown {
  try {
    return openBackup(recoveryKey, kind, entry.id, entry);
  } catch {
    return undefined; // Of another kind, or forged.
  }
}

function hashed(...parts: string[]): string {
  return toB64(sha256(utf8(parts.join("\0"))));
}
