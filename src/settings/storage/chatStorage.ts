import type { MediaRef } from "../../db/contentMedia";
import type { MediaUsage } from "../../media-pipeline/mediaCache";

export interface ChatStorage<Item> {
  item: Item;
  blobIds: Set<string>;
  bytes: number;
}

/** The biggest first, then in the order given. What two chats hold counts for both. */
export function storageByChat<Item extends { conversation: { id: string } }>(
  items: readonly Item[],
  mediaByChat: ReadonlyMap<string, MediaRef[]>,
  { byBlob }: MediaUsage,
): ChatStorage<Item>[] {
  return items
    .map((item) => {
      const blobIds = new Set(mediaByChat.get(item.conversation.id)?.map(({ blobId }) => blobId));
      const bytes = sum([...blobIds].map((blobId) => byBlob.get(blobId) ?? 0));
      return { item, blobIds, bytes };
    })
    .filter(({ bytes }) => bytes > 0)
    .sort((a, b) => b.bytes - a.bytes);
}

export function usageWithout({ byBlob }: MediaUsage, cleared: ReadonlySet<string>): MediaUsage {
  const left = new Map([...byBlob].filter(([blobId]) => !cleared.has(blobId)));
  return { total: sum([...left.values()]), byBlob: left };
}

function sum(values: number[]) {
  return values.reduce((total, value) => total + value, 0);
}
