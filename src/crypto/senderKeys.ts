import {
  concat,
  context,
  decrypt,
  deriveKey,
  encrypt,
  fromB64,
  hmacSha256,
  type KeyPair,
  randomBytes,
  sign,
  signingKeyPair,
  toB64,
  verifyText,
} from "./primitives";

export interface ChainPosition {
  /** Of the next message to seal, or of the first one that can be opened. */
  iteration: number;
  chainKey: Uint8Array;
}

/** A sender key as its own device holds it. */
export interface OwnSenderKey extends ChainPosition {
  keyId: string;
  signing: KeyPair;
}

/** A sender key as other devices hold it. */
export interface ReceivedSenderKey extends ChainPosition {
  keyId: string;
  signingPublic: Uint8Array;
}

/** Binds an envelope to one message. */
export interface MessageContext {
  conversationId: string;
  messageId: string;
  kind: string;
  senderDeviceId: string;
}

/** What travels, and is stored, in place of a sealed content. */
export interface Envelope {
  e2ee: 1;
  /** Sender key id */
  sk: string;
  /** Iteration */
  it: number;
  /** Sending device */
  dv: string;
  /** Nonce */
  n: string;
  /** Ciphertext */
  c: string;
  /** Signature */
  sg: string;
}

/** How many steps an opener walks at most: an envelope may not keep a phone busy. */
export const MAX_SKIP = 2000;

const KEY_ID_BYTES = 16;
const CHAIN_KEY_BYTES = 32;
const MESSAGE_KEY_STEP = Uint8Array.of(1);
const CHAIN_STEP = Uint8Array.of(2);

export function isEnvelope(value: unknown): value is Envelope {
  if (typeof value !== "object" || value === null) return false;
  const { e2ee, it, sk, dv, n, c, sg } = value as Record<string, unknown>;
  return (
    e2ee === 1 && typeof it === "number" && [sk, dv, n, c, sg].every((field) => typeof field === "string")
  );
}

export function newSenderKey(): OwnSenderKey {
  return {
    keyId: toB64(randomBytes(KEY_ID_BYTES)),
    iteration: 0,
    chainKey: randomBytes(CHAIN_KEY_BYTES),
    signing: signingKeyPair(),
  };
}

export function receivedFrom({ keyId, iteration, chainKey, signing }: OwnSenderKey): ReceivedSenderKey {
  return { keyId, iteration, chainKey, signingPublic: signing.publicKey };
}

/** `next` is stored before the next message is sealed: a key used twice would give both messages away. */
export function encryptMessage(
  key: OwnSenderKey,
  message: MessageContext,
  plaintext: Uint8Array,
): { envelope: Envelope; next: OwnSenderKey } {
  const purpose = purposeOf(message, key.keyId, key.iteration);
  const { nonce, ciphertext } = encrypt(messageKey(key.chainKey), plaintext, purpose);
  const signature = sign(concat(purpose, nonce, ciphertext), key.signing.secretKey);
  return {
    envelope: {
      e2ee: 1,
      sk: key.keyId,
      it: key.iteration,
      dv: message.senderDeviceId,
      n: toB64(nonce),
      c: toB64(ciphertext),
      sg: toB64(signature),
    },
    next: { ...key, iteration: key.iteration + 1, chainKey: nextChainKey(key.chainKey) },
  };
}

export function decryptMessage(
  key: ReceivedSenderKey,
  envelope: Envelope,
  message: MessageContext,
): Uint8Array {
  if (envelope.sk !== key.keyId || envelope.dv !== message.senderDeviceId) {
    throw new Error("Envelope does not match this sender key");
  }
  const purpose = purposeOf(message, key.keyId, envelope.it);
  const sealed = { nonce: fromB64(envelope.n), ciphertext: fromB64(envelope.c) };
  // Before the walk, so that a forged position costs nothing.
  if (!verifyText(envelope.sg, concat(purpose, sealed.nonce, sealed.ciphertext), key.signingPublic)) {
    throw new Error("Signature does not match the sender");
  }
  return decrypt(messageKey(chainKeyAt(key, envelope.it)), sealed, purpose);
}

/** For keys of others: refuses positions too far ahead. */
export function chainKeyAt(from: ChainPosition, iteration: number): Uint8Array {
  if (iteration - from.iteration > MAX_SKIP) throw new Error("Message is too far ahead");
  return walkChain(from, iteration);
}

/** For the device's own keys, however far they have come. */
export function walkChain(from: ChainPosition, iteration: number): Uint8Array {
  // Beyond the safe ones, adding 1 changes nothing, and the walk would never end.
  if (!Number.isSafeInteger(iteration) || iteration < from.iteration) {
    throw new Error("Message is from before this key was shared");
  }
  let chainKey = from.chainKey;
  for (let step = from.iteration; step < iteration; step++) chainKey = nextChainKey(chainKey);
  return chainKey;
}

function purposeOf(message: MessageContext, keyId: string, iteration: number) {
  const { conversationId, messageId, kind, senderDeviceId } = message;
  return context("tolvex-message-v1", conversationId, messageId, kind, senderDeviceId, keyId, iteration);
}

function nextChainKey(chainKey: Uint8Array) {
  return hmacSha256(chainKey, CHAIN_STEP);
}

function messageKey(chainKey: Uint8Array) {
  return deriveKey(hmacSha256(chainKey, MESSAGE_KEY_STEP), undefined, "tolvex-message-key-v1");
}
