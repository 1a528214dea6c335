import type { Room } from "livekit-client";

/**
 * Which messages of a sealed call came sealed. The library for calls only passes on what their sender claims, which is
 * nothing. So each message that was opened is noted here by its piece of memory; what the app gets is cut from that.
 */
export function openedMessages({ engine }: Room): { has(message: Uint8Array): boolean } {
  const opened = new WeakSet<ArrayBufferLike>();
  const manager = engine.e2eeManager;
  if (manager) {
    const open = manager.handleEncryptedData.bind(manager);
    manager.handleEncryptedData = async (...sealed) => {
      const message = await open(...sealed);
      opened.add(message.payload.buffer);
      return message;
    };
  }
  return { has: ({ buffer }) => opened.has(buffer) };
}
