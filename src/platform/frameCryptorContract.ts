/** Seals or opens the frames of one track. While it isn't ready, none passes. */
export interface FrameCryptor {
  setKeyIndex(slot: number): Promise<unknown>;
  /** Answers whether it is on. */
  setEnabled(isOn: boolean): Promise<boolean>;
  dispose(): Promise<unknown>;
}

interface SealedPacket {
  payload: Uint8Array;
  iv: Uint8Array;
  keyIndex: number;
}

/** For the messages of a call. */
export interface PacketCryptor {
  encrypt(userId: string, slot: number, bytes: Uint8Array): Promise<SealedPacket | null>;
  decrypt(userId: string, packet: SealedPacket): Promise<Uint8Array | null>;
  dispose(): Promise<unknown>;
}

/** The keys of a call, and what works with them. */
export interface KeyRing {
  setKey(key: Uint8Array, slot: number): Promise<unknown>;
  forSender(userId: string, sender: RTCRtpSender): FrameCryptor;
  forReceiver(userId: string, receiver: RTCRtpReceiver): FrameCryptor;
  forPackets(): Promise<PacketCryptor>;
  dispose(): Promise<unknown>;
}

export interface FrameCryptors {
  createRing(options: { salt: string; slots: number; clearMark: Uint8Array }): KeyRing;
}
