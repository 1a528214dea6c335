import type { E2EEOptions, Room } from "livekit-client";

/** Encrypts all that goes out of one media room and opens what comes in. It makes no keys. */
export interface MediaCrypto {
  /** The first reason why something of one's own can't go out sealed. */
  readonly failure: Error | null;
  /** For the options of the room. */
  encryption(): E2EEOptions;
  /** After the room was made. */
  bind(room: Room): void;
  setKey(key: Uint8Array, slot: number): Promise<void>;
  /** From now on what goes out is sealed with the key in this slot. */
  switchTo(slot: number): void;
  /** Whether all of the call is encrypted. */
  covers(room: Room): boolean;
  /** Somebody who sends something readable. */
  plainFrom(room: Room): string | null;
  /** Called whenever `covers` may have changed. Answers how to stop that. */
  watch(listener: () => void): () => void;
  /** After the room is left. */
  dispose(): void;
}

/** The same on every device. */
export function plainFrom({ remoteParticipants }: Pick<Room, "remoteParticipants">): string | null {
  for (const { identity, trackPublications } of remoteParticipants.values()) {
    if ([...trackPublications.values()].some(({ isEncrypted }) => !isEncrypted)) return identity;
  }
  return null;
}
