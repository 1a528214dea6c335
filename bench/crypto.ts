/*
 * Times the app's sealing and opening of messages and file chunks against the same kind of work
 * done with the bare primitives. What is to be opened gets sealed beforehand, outside the timing.
 * Each pair goes through one call of fastest, which takes turns between the two sides, and report
 * sets their ratio against a goal.
 */
import {
  decrypt,
  deriveKey,
  encrypt,
  encryptWithNonce,
  hmacSha256,
  randomBytes,
  type Sealed,
  sign,
  verify,
} from "../src/crypto/primitives";
import { decryptMessage, encryptMessage, newSenderKey, receivedFrom } from "../src/crypto/senderKeys";
import {
  FILE_CHUNK,
  newFileSeal,
  openChunk,
  SEALED_CHUNK,
  sealChunk,
} from "../src/media-pipeline/sealedFile";
import { fastest, report } from "./report";

const MESSAGES = 1000;
/**
 * The largest ratio allowed: 30 ms over a floor of 20 ms is 1.5 and still meets it.
 */
const GOAL = 1.5;
/**
 * Together these chunks make the 16 MB named in the reports, so the names have to change with this
 * number.
 */
const FILE_CHUNKS = 256;
const FILE_GOAL = 1.1;

export function main() {
  messages();
  file();
}

/** Sealing and opening, beside the same key steps, ciphers and signatures called bare. */
function messages() {
  const texts = Array.from({ length: MESSAGES }, () => randomBytes(200));
  const key = newSenderKey();
  const message = { conversationId: id(1), messageId: id(2), kind: "text", senderDeviceId: id(3) };
  const purpose = randomBytes(180);

  // Each run starts again from the same key and hands it on from message to message.
  const sealAll = () => {
    let next = key;
    return texts.map((text) => {
      const sealed = encryptMessage(next, message, text);
      // Taken before next moves on, so it is the position at which this very text was sealed. Each
      // envelope can then be opened by itself, and again in the next run.
      const position = receivedFrom(next);
      next = sealed.next;
      return { envelope: sealed.envelope, position };
    });
  };
  const sealBare = () => {
    let chainKey = key.chainKey;
    return texts.map((text) => {
      // Two HMACs belong to each message, one towards its own key and one that moves the chain on.
      const messageKey = deriveKey(hmacSha256(chainKey, ONE), undefined, "bench");
      const sealed = encrypt(messageKey, text, purpose);
      chainKey = hmacSha256(chainKey, ONE);
      return { chainKey, messageKey, sealed, signature: sign(sealed.ciphertext, key.signing.secretKey) };
    });
  };
  const envelopes = sealAll();
  const bare = sealBare();
  const openAll = () => {
    for (const { envelope, position } of envelopes) decryptMessage(position, envelope, message);
  };
  const openBare = () => {
    for (const { chainKey, messageKey, sealed, signature } of bare)
      openOne(chainKey, messageKey, sealed, signature);
  };
  const openOne = (chainKey: Uint8Array, messageKey: Uint8Array, sealed: Sealed, signature: Uint8Array) => {
    verify(signature, sealed.ciphertext, key.signing.publicKey);
    // The derived key is dropped, since only its cost matters. The cipher below takes the
    // messageKey that was kept at sealing.
    deriveKey(hmacSha256(chainKey, ONE), undefined, "bench");
    decrypt(messageKey, sealed, purpose);
  };

  const [sealMs, sealFloorMs] = fastest(sealAll, sealBare);
  report({ name: `Seal ${MESSAGES} messages`, ms: sealMs, floorMs: sealFloorMs, goal: GOAL });
  const [openMs, openFloorMs] = fastest(openAll, openBare);
  report({ name: `Open ${MESSAGES} messages`, ms: openMs, floorMs: openFloorMs, goal: GOAL });
}

/** Sealing and opening chunk by chunk, beside the bare cipher on the same chunks. */
function file() {
  const seal = newFileSeal();
  const nonce = randomBytes(24);
  // The numbers 0 to 255 each fit in a byte, so no two chunks have the same contents.
  const plain = Array.from({ length: FILE_CHUNKS }, (_, i) => new Uint8Array(FILE_CHUNK).fill(i));
  const isLast = (i: number) => i === FILE_CHUNKS - 1;
  // No shared output here: these chunks are kept for opening, so each needs bytes of its own.
  const sealed = plain.map((chunk, i) => sealChunk(seal, i, isLast(i), chunk));
  const sealedBare = plain.map((chunk) => encryptWithNonce(seal.key, nonce, chunk));
  // Both timed sealings write into this one buffer, which keeps the cost of fresh memory out of
  // the comparison.
  const output = new Uint8Array(SEALED_CHUNK);

  const [sealMs, sealFloorMs, openMs, openFloorMs] = fastest(
    () => plain.forEach((chunk, i) => void sealChunk(seal, i, isLast(i), chunk, output)),
    () => plain.forEach((chunk) => void encryptWithNonce(seal.key, nonce, chunk, output)),
    () => sealed.forEach((chunk, i) => void openChunk(seal, i, isLast(i), chunk)),
    () => sealedBare.forEach((ciphertext) => void decrypt(seal.key, { nonce, ciphertext })),
  );
  report({ name: "Seal a file of 16 MB", ms: sealMs, floorMs: sealFloorMs, goal: FILE_GOAL });
  report({ name: "Open a file of 16 MB", ms: openMs, floorMs: openFloorMs, goal: FILE_GOAL });
}

const ONE = Uint8Array.of(1);

/**
 * Takes a single digit, which completes the twelve of the last group.
 */
function id(number: number) {
  return `0190b0c0-0000-7000-8000-00000000000${number}`;
}
