import {
  agreementKeyPair,
  concat,
  decrypt,
  deriveKey,
  encrypt,
  fromB64,
  type KeyPair,
  type Sealed,
  sharedSecret,
  sign,
  toB64,
  verifyText,
} from "./primitives";

/** A small text sealed to one device. It names no sender: whoever must know signs the box. */
export interface Box extends Sealed {
  /** The sender's one-time public key. */
  ephemeral: Uint8Array;
}

/** A box as records carry it, signed with the sender's identity key. */
interface SignedBox {
  e: string;
  n: string;
  c: string;
  sg: string;
}

const BOX_KEY = "tolvex-box-v1";

export function box(plaintext: Uint8Array, recipientKey: Uint8Array, associatedData: Uint8Array): Box {
  const oneTime = agreementKeyPair();
  const secret = sharedSecret(oneTime.secretKey, recipientKey);
  const key = deriveKey(secret, concat(oneTime.publicKey, recipientKey), BOX_KEY);
  return { ephemeral: oneTime.publicKey, ...encrypt(key, plaintext, associatedData) };
}

/** Throws when the box is not for this key pair or anything in it was changed. */
export function unbox(sealed: Box, own: KeyPair, associatedData: Uint8Array): Uint8Array {
  const secret = sharedSecret(own.secretKey, sealed.ephemeral);
  const key = deriveKey(secret, concat(sealed.ephemeral, own.publicKey), BOX_KEY);
  return decrypt(key, sealed, associatedData);
}

/** `purpose` is the `context` that binds the box to what it carries, from whom and to whom. */
export function signedBox(
  plaintext: Uint8Array,
  recipientKey: Uint8Array,
  purpose: Uint8Array,
  identity: KeyPair,
): SignedBox {
  const { ephemeral, nonce, ciphertext } = box(plaintext, recipientKey, purpose);
  const signature = sign(concat(purpose, ephemeral, nonce, ciphertext), identity.secretKey);
  return { e: toB64(ephemeral), n: toB64(nonce), c: toB64(ciphertext), sg: toB64(signature) };
}

export function isBoxSignedBy(sealed: SignedBox, identityKey: Uint8Array, purpose: Uint8Array): boolean {
  const { ephemeral, nonce, ciphertext } = readBox(sealed);
  return verifyText(sealed.sg, concat(purpose, ephemeral, nonce, ciphertext), identityKey);
}

export function openBox(sealed: Omit<SignedBox, "sg">, own: KeyPair, purpose: Uint8Array): Uint8Array {
  return unbox(readBox(sealed), own, purpose);
}

function readBox({ e, n, c }: Omit<SignedBox, "sg">): Box {
  return { ephemeral: fromB64(e), nonce: fromB64(n), ciphertext: fromB64(c) };
}
