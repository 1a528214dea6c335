import { entropyToMnemonic, mnemonicToEntropy, validateMnemonic } from "@scure/bip39";
import { wordlist } from "@scure/bip39/wordlists/english.js";
import type { BackupItem } from "../model/keys";
import {
  context,
  decrypt,
  deriveKey,
  encrypt,
  fromB64,
  fromJson,
  randomBytes,
  toB64,
  utf8,
} from "./primitives";

/** In the recovery phrase. */
export const PHRASE_WORDS = 12;

const ENTROPY_BYTES = 16;
// Never to be changed: with another salt no phrase written down so far would open its backup.
const RECOVERY_SALT = utf8("pondel-stagwick-v5");

export function newRecoveryPhrase(): string {
  return phraseFromEntropy(randomBytes(ENTROPY_BYTES));
}

export function phraseFromEntropy(entropy: Uint8Array): string {
  return entropyToMnemonic(entropy, wordlist);
}

/** Throws unless the text is a valid phrase, of any length that the word list allows. */
export function entropyFromPhrase(phrase: string): Uint8Array {
  return mnemonicToEntropy(normalizePhrase(phrase), wordlist);
}

export function normalizePhrase(text: string): string {
  return text.trim().toLowerCase().replace(/\s+/g, " ");
}

export function isRecoveryPhrase(text: string): boolean {
  const phrase = normalizePhrase(text);
  return phrase.split(" ").length === PHRASE_WORDS && validateMnemonic(phrase, wordlist);
}

export function isPhraseWord(word: string): boolean {
  return wordlist.includes(word.trim().toLowerCase());
}

export function phraseWordsStartingWith(prefix: string, maximum = 4): string[] {
  const start = prefix.trim().toLowerCase();
  if (!start) return [];
  return wordlist.filter((word) => word.startsWith(start)).slice(0, maximum);
}

export function randomPhraseWord(): string {
  const [high, low] = randomBytes(2);
  return wordlist[(high * 256 + low) % wordlist.length];
}

/** The key of the account's backup. */
export function recoveryKeyFromEntropy(entropy: Uint8Array): Uint8Array {
  return deriveKey(entropy, RECOVERY_SALT, "key-backup");
}

export function recoveryKeyFrom(phrase: string): Uint8Array {
  return recoveryKeyFromEntropy(entropyFromPhrase(phrase));
}

export function sealBackup(recoveryKey: Uint8Array, kind: string, id: string, record: unknown): BackupItem {
  const { nonce, ciphertext } = encrypt(recoveryKey, utf8(JSON.stringify(record)), purposeOf(kind, id));
  return { n: toB64(nonce), c: toB64(ciphertext) };
}

/** Opens only what was sealed under the same kind and id. The record is as its writer left it: check it. */
export function openBackup(recoveryKey: Uint8Array, kind: string, id: string, entry: BackupItem): unknown {
  const sealed = { nonce: fromB64(entry.n), ciphertext: fromB64(entry.c) };
  return fromJson(decrypt(recoveryKey, sealed, purposeOf(kind, id)));
}

function purposeOf(kind: string, id: string) {
  return context("tolvex-backup-v1", kind, id);
}
