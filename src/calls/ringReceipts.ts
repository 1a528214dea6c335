/** One ring that reached this phone. */
interface RingReceipt {
  callId: string;
  conversationId: string;
  ringId?: string;
}

type Send = (receipt: RingReceipt) => Promise<unknown>;

const REMEMBERED = 32;

/** Tells the service once for each ring. `socket` answers null while there is none. */
export function ringReceipts({ socket, http }: { socket: () => Send | null; http: Send }) {
  const told = new Set<string>();
  return async (receipt: RingReceipt): Promise<void> => {
    const key = receipt.ringId ?? receipt.callId;
    if (told.has(key)) return;
    told.add(key);
    if (told.size > REMEMBERED) told.delete([...told][0]);
    const isSent = await socket()?.(receipt).then(
      () => true,
      () => false,
    );
    if (isSent) return;
    await http(receipt).catch(() => told.delete(key)); // the next ring of it tries again
  };
}
