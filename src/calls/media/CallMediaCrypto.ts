import {
  type E2EEManagerCallbacks,
  EncryptionEvent,
  type LocalTrack,
  type Participant,
  ParticipantEvent,
  type RemoteTrack,
  type RemoteTrackPublication,
  type Room,
  RoomEvent,
} from "livekit-client";
import { randomBytes } from "../../crypto/primitives";
import type {
  FrameCryptor,
  FrameCryptors,
  KeyRing,
  PacketCryptor,
} from "../../platform/frameCryptorContract";
import { CALL_MEDIA_SALT } from "../keys/callKey";
import { KEY_SLOTS } from "../keys/keySlots";
import { type MediaCrypto, plainFrom } from "./mediaCryptoContract";

interface Guard<Way> {
  way: Way;
  cryptor: FrameCryptor;
  isReady: boolean;
}

type Listener = (...values: unknown[]) => void;

const CLEAR_MARK_BYTES = 16;

/**
 * On the phone, frames are sealed by the library's native half. Each track gets a cryptor before anything of it goes
 * out; one for which that fails is silenced, and the call ends.
 */
export class CallMediaCrypto implements MediaCrypto {
  failure: Error | null = null;
  /** The library asks for these two. */
  isEnabled = false;
  private sealsPackets = false;

  private readonly keys: KeyRing;
  private packets: Promise<PacketCryptor> | null = null;
  private slot = 0;
  private room: Room | null = null;
  private readonly senders = new Map<LocalTrack, Guard<RTCRtpSender>>();
  private readonly receivers = new Map<string, Guard<RTCRtpReceiver>>();
  private readonly listeners = new Map<string, Set<Listener>>();
  private readonly watchers = new Set<() => void>();

  constructor(cryptors: FrameCryptors) {
    // Frames that end in this mark pass unsealed. Nobody can know it.
    const clearMark = randomBytes(CLEAR_MARK_BYTES);
    this.keys = cryptors.createRing({ salt: CALL_MEDIA_SALT, slots: KEY_SLOTS, clearMark });
  }

  encryption() {
    return { e2eeManager: this };
  }

  bind() {}

  async setKey(key: Uint8Array, slot: number) {
    await this.keys.setKey(key, slot);
  }

  switchTo(slot: number) {
    this.slot = slot;
    for (const { cryptor } of this.guards) cryptor.setKeyIndex(slot).catch(ignored);
  }

  plainFrom = plainFrom;

  covers({ localParticipant, remoteParticipants }: Room): boolean {
    if (this.failure || !this.isEnabled || !localParticipant.isE2EEEnabled) return false;
    const own = [...localParticipant.trackPublications.values()];
    const others = [...remoteParticipants.values()].flatMap((one) => [...one.trackPublications.values()]);
    return (
      own.every(({ isEncrypted, track }) => isEncrypted && track && this.senders.get(track)?.isReady) &&
      others.every(
        ({ isEncrypted, track, trackSid }) => isEncrypted && (!track || this.receivers.has(trackSid)),
      )
    );
  }

  watch(listener: () => void): () => void {
    this.watchers.add(listener);
    return () => this.watchers.delete(listener);
  }

  dispose() {
    for (const { cryptor } of this.guards) cryptor.dispose().catch(ignored);
    this.senders.clear();
    this.receivers.clear();
    const packets = this.packets?.then((cryptor) => cryptor.dispose()).catch(ignored);
    Promise.resolve(packets)
      .then(() => this.keys.dispose())
      .catch(ignored);
    this.watchers.clear();
  }

  // What the call library asks of whoever encrypts for it.

  get isDataChannelEncryptionEnabled(): boolean {
    return this.isEnabled && this.sealsPackets;
  }

  set isDataChannelEncryptionEnabled(isOn: boolean) {
    this.sealsPackets = isOn;
  }

  setup(room: Room) {
    if (room === this.room) return;
    this.room = room;
    const { localParticipant } = room;
    localParticipant
      .on(ParticipantEvent.LocalSenderCreated, (sender, track) => {
        this.guardSender(sender, track as LocalTrack);
      })
      .on(ParticipantEvent.LocalTrackUnpublished, ({ track }) => {
        if (track) this.dropSender(track);
      });
    room
      .on(RoomEvent.TrackSubscribed, (track, publication, person) =>
        this.guardReceiver(track, publication, person),
      )
      .on(RoomEvent.TrackUnsubscribed, (_, { trackSid }) => this.dropReceiver(trackSid))
      .on(RoomEvent.SignalConnected, () =>
        this.setParticipantCryptorEnabled(localParticipant.isE2EEEnabled, localParticipant.identity),
      );
  }

  setupEngine() {}

  setSifTrailer() {}

  setParticipantCryptorEnabled(isOn: boolean, userId: string) {
    const { room } = this;
    if (!room) return;
    const tell = (person: Participant) =>
      this.emit(EncryptionEvent.ParticipantEncryptionStatusChanged, isOn, person);
    if (userId !== room.localParticipant.identity) {
      const person = room.getParticipantByIdentity(userId);
      if (person) tell(person);
    } else if (isOn !== this.isEnabled) {
      this.isEnabled = isOn;
      tell(room.localParticipant);
      this.changed();
    }
  }

  async encryptData(bytes: Uint8Array) {
    if (!this.room) throw new Error("Not in a call");
    const packets = await this.packetCryptor();
    const sealed = await packets.encrypt(this.room.localParticipant.identity, this.slot, bytes);
    if (!sealed) throw new Error("Could not encrypt a call message");
    const { payload, iv, keyIndex } = sealed;
    return { uuid: "", payload: new Uint8Array(payload), iv: new Uint8Array(iv), keyIndex };
  }

  async handleEncryptedData(payload: Uint8Array, iv: Uint8Array, userId: string, keyIndex: number) {
    const packets = await this.packetCryptor();
    const opened = await packets.decrypt(userId, { payload, iv, keyIndex });
    if (!opened) throw new Error("Could not decrypt a call message");
    return { uuid: "", payload: new Uint8Array(opened) };
  }

  on<Event extends keyof E2EEManagerCallbacks>(event: Event, listener: E2EEManagerCallbacks[Event]): this {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(listener as Listener));
    return this;
  }

  off<Event extends keyof E2EEManagerCallbacks>(event: Event, listener: E2EEManagerCallbacks[Event]): this {
    this.listeners.get(event)?.delete(listener as Listener);
    return this;
  }

  private get guards(): Guard<unknown>[] {
    return [...this.senders.values(), ...this.receivers.values()];
  }

  private guardSender(sender: RTCRtpSender, track: LocalTrack) {
    const known = this.senders.get(track);
    if (known?.way === sender) return;
    known?.cryptor.dispose().catch(ignored);
    this.senders.delete(track);
    if (!this.isEnabled) return this.silence(sender, new Error("Encryption was off when a track went out"));
    try {
      const cryptor = this.keys.forSender(this.room!.localParticipant.identity, sender);
      const guard = { way: sender, cryptor, isReady: false };
      this.senders.set(track, guard);
      // Meanwhile the track may have been taken back, and its cryptor with it.
      const isCurrent = () => this.senders.get(track) === guard;
      this.turnOn(cryptor).then(
        (isOn) => {
          if (!isCurrent()) return;
          if (!isOn) return this.silence(sender, new Error("The frame cryptor did not turn on"));
          guard.isReady = true;
          this.changed();
        },
        (error) => isCurrent() && this.silence(sender, error),
      );
    } catch (error) {
      this.silence(sender, error);
    }
  }

  /** Nothing of the track goes out any more. */
  private silence(sender: RTCRtpSender, reason: unknown) {
    const error = errorOf(reason);
    this.failure ??= error;
    sender.replaceTrack(null).catch(ignored);
    this.emit(EncryptionEvent.EncryptionError, error, this.room?.localParticipant.identity);
    this.changed();
  }

  private dropSender(track: LocalTrack) {
    const guard = this.senders.get(track);
    if (!guard) return;
    this.senders.delete(track);
    guard.cryptor.dispose().catch(ignored);
    this.changed();
  }

  private guardReceiver(track: RemoteTrack, publication: RemoteTrackPublication, { identity }: Participant) {
    const { trackSid, isEncrypted } = publication;
    const { receiver } = track;
    const known = this.receivers.get(trackSid);
    if (isEncrypted && receiver && known?.way !== receiver) {
      known?.cryptor.dispose().catch(ignored);
      this.receivers.delete(trackSid);
      const tell = (error: unknown) => this.emit(EncryptionEvent.EncryptionError, errorOf(error), identity);
      try {
        const cryptor = this.keys.forReceiver(identity, receiver);
        this.receivers.set(trackSid, { way: receiver, cryptor, isReady: true });
        this.turnOn(cryptor).catch(tell);
      } catch (error) {
        tell(error);
      }
    }
    this.changed();
  }

  private dropReceiver(trackSid: string) {
    const guard = this.receivers.get(trackSid);
    if (!guard) return;
    this.receivers.delete(trackSid);
    guard.cryptor.dispose().catch(ignored);
    this.changed();
  }

  private async turnOn(cryptor: FrameCryptor): Promise<boolean> {
    await cryptor.setKeyIndex(this.slot);
    return cryptor.setEnabled(true);
  }

  private packetCryptor(): Promise<PacketCryptor> {
    this.packets ??= this.keys.forPackets();
    return this.packets;
  }

  private emit(event: string, ...values: unknown[]) {
    for (const listener of this.listeners.get(event) ?? []) listener(...values);
  }

  private changed() {
    for (const tell of this.watchers) tell();
  }
}

function ignored() {
  // What is thrown away needs no end.
}

function errorOf(reason: unknown): Error {
  return reason instanceof Error ? reason : new Error(String(reason));
}
