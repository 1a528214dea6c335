/*
 * Gives the call library its worker and a ring of keys, and tells whether everything in the room
 * is encrypted. `bind` comes before the first `setKey`, since it creates the promise that `setKey`
 * waits for. Keys are put into slots ahead of time, and `switchTo` picks the slot to seal with.
 * The first failure is kept for good, and from then on `covers` is false.
 */
import { BaseKeyProvider, type KeyInfo, KeyProviderEvent, type Room, RoomEvent } from "livekit-client";
import { CALL_MEDIA_SALT } from "../keys/callKey";
import { KEY_SLOTS } from "../keys/keySlots";
import { type MediaCrypto, plainFrom } from "./mediaCryptoContract";

/** In the browser, frames pass through a worker of the call library. */
export class BrowserMediaCrypto implements MediaCrypto {
  failure: Error | null = null;
  private readonly keys = new KeyRing();
  private readonly worker = new Worker(new URL("livekit-client/e2ee-worker", window.location.href));
  private readonly watchers = new Set<() => void>();
  /** When the worker has begun to seal. Until then, the library would send messages as they are. */
  private isOn: Promise<void> | null = null;

  encryption() {
    return { keyProvider: this.keys, worker: this.worker };
  }

  bind(room: Room) {
    const fail = (error: unknown) => {
      // Later errors don't replace the first, but watchers are told each time.
      this.failure ??= error instanceof Error ? error : new Error("The worker for encryption failed");
      for (const tell of this.watchers) tell();
    };
    const isOwn = (person: unknown) => person === room.localParticipant;
    // Others may send what opens later, or be gone by now.
    room.on(RoomEvent.EncryptionError, (error, person) => isOwn(person) && fail(error));
    this.worker.addEventListener("error", ({ error }) => fail(error));
    // Resolves once, at the first report that this person's own encryption is on.
    this.isOn = new Promise((resolve) => {
      room.on(RoomEvent.ParticipantEncryptionStatusChanged, (isOn, person) => {
        if (isOn && isOwn(person)) resolve();
      });
    });
  }

  async setKey(key: Uint8Array, slot: number) {
    await this.isOn;
    await this.keys.install(key, slot);
  }

  switchTo(slot: number) {
    this.keys.use(slot);
  }

  /**
   * One publication in plain, of anybody, is enough for false. A room without any passes if its
   * encryption is on.
   */
  covers(room: Room): boolean {
    const { localParticipant, remoteParticipants } = room;
    const people = [localParticipant, ...remoteParticipants.values()];
    const publications = people.flatMap(({ trackPublications }) => [...trackPublications.values()]);
    return !this.failure && room.isE2EEEnabled && publications.every(({ isEncrypted }) => isEncrypted);
  }

  plainFrom = plainFrom;

  watch(listener: () => void): () => void {
    this.watchers.add(listener);
    return () => this.watchers.delete(listener);
  }

  dispose() {
    this.watchers.clear();
    this.worker.terminate();
  }
}

/** All people of a call share it. */
class KeyRing extends BaseKeyProvider {
  private readonly slots = new Map<number, KeyInfo>();
  /**
   * The slot to seal with. It may be chosen before its key is there.
   */
  private current = 0;

  constructor() {
    super({
      ...{ sharedKey: true, ratchetSalt: CALL_MEDIA_SALT, ratchetWindowSize: 0 },
      ...{ failureTolerance: -1, keyringSize: KEY_SLOTS },
    });
  }

  async install(bytes: Uint8Array, slot: number) {
    // What phones do with a key, too.
    const uses: KeyUsage[] = ["deriveBits", "deriveKey"];
    // Not extractable: the key can be used for deriving, but its bytes can't be read back out.
    const key = await crypto.subtle.importKey("raw", new Uint8Array(bytes), "PBKDF2", false, uses);
    const info = { key, keyIndex: slot };
    this.slots.set(slot, info);
    // The last argument says whether to seal with it from now on. With slot 3 in use, a key for
    // slot 4 arrives with false and only opens what others send, until `use(4)` sends it again
    // with true.
    this.emit(KeyProviderEvent.SetKey, info, slot === this.current);
  }

  use(slot: number) {
    this.current = slot;
    const info = this.slots.get(slot);
    // Without a key in the slot nothing is sent. `install` makes up for it, as the slot is then
    // already the current one.
    if (info) this.emit(KeyProviderEvent.SetKey, info, true);
  }

  override getKeys(): KeyInfo[] {
    return [...this.slots.values()];
  }

  override getLatestManuallySetKeyIndex(): number {
    return this.current;
  }
}
