import { z } from "zod";
import { contentByteLength } from "./contentRules";
import { LIMITS } from "./limits";
import { base64UrlText, Uuid } from "./scalars";

export const KeyText = base64UrlText(0, 64);
export type KeyText = z.infer<typeof KeyText>;

export const SignatureText = base64UrlText(0, 128);
export type SignatureText = z.infer<typeof SignatureText>;

const Nonce = base64UrlText(0, 64);
const SenderKeyId = base64UrlText(1, 64);

// Published keys

export const PublishIdentityKeyInput = z.object({ identityKey: KeyText });
export type PublishIdentityKeyInput = z.infer<typeof PublishIdentityKeyInput>;

/** A device's key with its certificate, signed with the user's identity key. */
export const PublishDeviceKeyInput = z.object({ publicKey: KeyText, signature: SignatureText });
export type PublishDeviceKeyInput = z.infer<typeof PublishDeviceKeyInput>;

export const DeviceKeyView = PublishDeviceKeyInput.extend({ deviceId: Uuid });
export type DeviceKeyView = z.infer<typeof DeviceKeyView>;

export const MemberKeysView = z.object({
  userId: Uuid,
  identityKey: KeyText.nullable(),
  devices: z.array(DeviceKeyView),
});
export type MemberKeysView = z.infer<typeof MemberKeysView>;

export const ConversationKeysResponse = z.object({ members: z.array(MemberKeysView) });
export type ConversationKeysResponse = z.infer<typeof ConversationKeysResponse>;

export const MyKeysResponse = z.object({
  identityKey: KeyText.nullable(),
  hasBackup: z.boolean(),
  device: DeviceKeyView.nullable(),
});
export type MyKeysResponse = z.infer<typeof MyKeysResponse>;

export const UserKeyResponse = z.object({ userId: Uuid, identityKey: KeyText.nullable() });
export type UserKeyResponse = z.infer<typeof UserKeyResponse>;

// Sender keys on their way to devices

/** One sender key, sealed to one device. */
export const SealedShare = z.object({
  v: z.literal(1),
  /** Sending user and device */
  su: Uuid,
  sd: Uuid,
  /** Receiving device */
  to: Uuid,
  /** Ephemeral public key */
  e: KeyText,
  /** Nonce */
  n: Nonce,
  /** Ciphertext */
  c: base64UrlText(0, 4096),
  /** Signature */
  sg: SignatureText,
});
export type SealedShare = z.infer<typeof SealedShare>;

/** A share that waits for this device until its `id` is acknowledged. */
export const PendingShare = SealedShare.extend({ id: Uuid });
export type PendingShare = z.infer<typeof PendingShare>;

export const ShareKeysInput = z.object({
  shares: z.array(SealedShare).min(1).max(LIMITS.MAX_KEY_SHARES),
});
export type ShareKeysInput = z.infer<typeof ShareKeysInput>;

export const KeyRequest = z.object({
  conversationId: Uuid,
  /** The device whose key is missing here. */
  senderDeviceId: Uuid,
  keyId: SenderKeyId,
});
export type KeyRequest = z.infer<typeof KeyRequest>;

export const PendingKeyRequest = z.object({
  id: Uuid,
  conversationId: Uuid,
  fromUserId: Uuid,
  fromDeviceId: Uuid,
  keyId: SenderKeyId,
  /** The first position in the key's chain that the asker may need. */
  fromIteration: z.int().nonnegative().optional(),
});
export type PendingKeyRequest = z.infer<typeof PendingKeyRequest>;

// Backup under the recovery key

const MAX_BACKUP_ENTRIES = 500;

export const BackupItem = z.object({
  /** Nonce */
  n: Nonce,
  /** Ciphertext */
  c: base64UrlText(0, 8192),
});
export type BackupItem = z.infer<typeof BackupItem>;

/** A sender key, the marks of a message or a sticker. */
export const BackupEntry = BackupItem.extend({ id: base64UrlText(1, 128) });
export type BackupEntry = z.infer<typeof BackupEntry>;

export const PutKeyBackupInput = z
  .object({ identity: BackupItem, entries: z.array(BackupEntry).max(MAX_BACKUP_ENTRIES) })
  .partial();
export type PutKeyBackupInput = z.infer<typeof PutKeyBackupInput>;

export const KeyBackupPage = z.object({
  /** null: there is no backup. */
  identity: BackupItem.nullable(),
  entries: z.array(BackupEntry),
  nextCursor: z.string().nullable(),
});
export type KeyBackupPage = z.infer<typeof KeyBackupPage>;

// The recovery entropy, handed from one device of a user to another

export const HandoffBox = z.object({
  /** Ephemeral public key */
  e: KeyText,
  /** Nonce */
  n: Nonce,
  /** Ciphertext */
  c: base64UrlText(0, 1024),
});
export type HandoffBox = z.infer<typeof HandoffBox>;

export const SendHandoffInput = z.object({ toDeviceId: Uuid, sealed: HandoffBox });
export type SendHandoffInput = z.infer<typeof SendHandoffInput>;

export const SendHandoffResponse = z.object({ toDeviceName: z.string() });
export type SendHandoffResponse = z.infer<typeof SendHandoffResponse>;

export const HandoffView = z.object({
  handoff: z.object({ sealed: HandoffBox, fromDeviceId: Uuid, fromDeviceName: z.string() }).nullable(),
});
export type HandoffView = z.infer<typeof HandoffView>;

// Contents, as far as the service may look into them

/** Stands in place of a content that the service no longer holds. */
export const WIPED_CONTENT = { wiped: true } as const;

export function isWipedContent(content: unknown): boolean {
  return memberOf(content, "wiped") === true;
}

export function isEncryptedContent(content: unknown): boolean {
  return memberOf(content, "e2ee") === 1;
}

export function exceedsContentLimit(content: unknown): boolean {
  const limit = isEncryptedContent(content) ? LIMITS.MAX_ENCRYPTED_CONTENT_BYTES : LIMITS.MAX_CONTENT_BYTES;
  return contentByteLength(content) > limit;
}

function memberOf(content: unknown, name: string): unknown {
  return typeof content === "object" && content !== null ? Reflect.get(content, name) : undefined;
}
