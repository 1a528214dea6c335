import type { SealedItem } from "../../src/model/itemKeys";
import type { LiveShareView } from "../../src/model/views";
import type { Asker } from "../Change";
import { currentMemberIds } from "../chats/membership";
import { isBlockBetween } from "../people/blocking";
import type { Store } from "../store";
import { isoTime } from "../times";

export type ShareRow = {
  conversation_id: string;
  user_id: string;
  /** Sends the positions. */
  device_id: string;
  started_at: number;
  /** Null until it is stopped. */
  expires_at: number | null;
  /** Of a sealed one. */
  key_id: string | null;
  /** The last sealed one, with when it came. */
  position: string | null;
  position_at: number | null;
  /** When its sharer is to be asked for the key next, and was last. */
  ask_at: number | null;
  asked_at: number;
};

export function shareOf(store: Store, conversationId: string, userId: string): ShareRow | undefined {
  return store.first<ShareRow>(
    "select * from live_shares where conversation_id = ? and user_id = ?",
    conversationId,
    userId,
  );
}

export function sharesBy(store: Store, userId: string): ShareRow[] {
  return store.all<ShareRow>("select * from live_shares where user_id = ?", userId);
}

/** Whoever may see the positions: a block hides them both ways. */
export function watchersOf(store: Store, { conversation_id, user_id }: ShareRow): string[] {
  return currentMemberIds(store, conversation_id).filter(
    (userId) => userId !== user_id && !isBlockBetween(store, userId, user_id),
  );
}

/** As one device gets it: the key is sealed for it alone. */
export function shareView(store: Store, row: ShareRow, asker: Asker): LiveShareView {
  return {
    userId: row.user_id,
    conversationId: row.conversation_id,
    startedAt: isoTime(row.started_at),
    expiresAt: row.expires_at === null ? null : isoTime(row.expires_at),
    deviceId: row.device_id,
    ...(row.key_id !== null && { sealed: sealedFor(store, row, row.key_id, asker) }),
  };
}

function sealedFor(store: Store, row: ShareRow, keyId: string, { userId, deviceId }: Asker) {
  const key = store.first<{ share: string }>(
    "select share from live_keys where conversation_id = ? and user_id = ? and to_device = ?",
    row.conversation_id,
    row.user_id,
    deviceId,
  );
  const isShown = row.position !== null && watchersOf(store, row).includes(userId);
  return {
    keyId,
    key: key ? JSON.parse(key.share) : null,
    position: isShown ? (JSON.parse(row.position!) as SealedItem) : null,
    positionAt: isShown ? isoTime(row.position_at!) : null,
  };
}
