/*
 * Checks the crypto providers first, then the encodings built above them. One native provider is
 * made from the platform's library and compared with the portable one, on fixed vectors and then
 * on random input. Later tests give both providers wrong lengths, hand `bestProvider` a faulty
 * library to see which functions it swaps, and pin down Base64url, JSON errors and the context
 * layout.
 */
import { expect, test } from "vitest";
import { nativeCrypto } from "../platform/nativeCrypto";
import type { NativeCrypto } from "../platform/nativeCryptoContract";
import { concat, context, fromB64, fromJson, randomBytes, toB64, utf8 } from "./primitives";
import { bestProvider } from "./providers/bestProvider";
import { givesKnownAnswers } from "./providers/knownAnswers";
import { nativeProvider } from "./providers/native";
import { portable } from "./providers/portable";
import type { CryptoProvider } from "./providers/provider";

/**
 * Building the provider calls nothing in the library yet, so with null here the failure would only
 * show at the first call.
 */
const native = nativeProvider(nativeCrypto!);
const functionNames = Object.keys(portable) as (keyof CryptoProvider)[];

test("every provider gives the published answers, and the same bytes for texts of any length", () => {
  for (const provider of [portable, native]) {
    expect(functionNames.filter((name) => !givesKnownAnswers(provider, name))).toEqual([]);
  }
  const [key, nonce, associatedData] = [randomBytes(32), randomBytes(24), randomBytes(70)];
  // The lengths sit on both sides of Poly1305's 16-byte and ChaCha20's 64-byte blocks; 0 takes the
  // native branches that skip `update`.
  for (const length of [0, 1, 15, 16, 17, 63, 64, 65, 255, 5000]) {
    const text = randomBytes(length);
    const sealed = portable.seal(key, nonce, text, associatedData);
    expect(native.seal(key, nonce, text, associatedData)).toEqual(sealed);
    expect(native.open(key, nonce, sealed, associatedData)).toEqual(text);
    // Ed25519 signatures are deterministic and any 32 bytes can be a seed, so the random key
    // serves here and the bytes can be compared.
    expect(native.sign(text, key)).toEqual(portable.sign(text, key));
  }
});

test.each(["native", "portable"])(
  "the %s provider refuses keys, nonces and texts of a wrong length",
  (name) => {
    const provider = name === "native" ? native : portable;
    const { seal, open, verify, sign, signingPublicKey, sharedSecret } = provider;
    const none = new Uint8Array();
    // A provider's `verify` may refuse by answering false or by throwing; the other functions can
    // only throw.
    const isRefused = (attempt: () => unknown) => {
      try {
        return attempt() === false;
      } catch {
        return true;
      }
    };
    const [key, nonce] = [new Uint8Array(32), new Uint8Array(24)];
    const publicKey = signingPublicKey(key);
    const sealed = seal(key, nonce, none, none);
    const signature = sign(none, key);
    // With no plaintext, `sealed` is just the 16-byte tag: cutting one byte leaves 15, too few for
    // a tag, and an output of 17 is one too long.
    const attempts = {
      "short key": () => open(key.subarray(1), nonce, sealed, none),
      "short nonce": () => open(key, nonce.subarray(1), sealed, none),
      "long output": () => seal(key, nonce, none, none, new Uint8Array(17)),
      "no tag": () => open(key, nonce, sealed.subarray(1), none),
      "long public key": () => verify(signature, none, concat(publicKey, Uint8Array.of(0))),
      "short public key": () => verify(signature, none, publicKey.subarray(1)),
      "short signature": () => verify(signature.subarray(1), none, publicKey),
      "short agreement key": () => sharedSecret(key, publicKey.subarray(1)),
    };
    expect(Object.entries(attempts).filter(([, attempt]) => !isRefused(attempt))).toEqual([]);
  },
);

test("a native library that answers wrongly or lacks a function is replaced there, and only there", () => {
  const faulty: NativeCrypto = {
    ...nativeCrypto!,
    // Answers without an error but ignores the key, so the result is wrong; `hkdfSync` below
    // covers the function that throws.
    createHmac: () => nativeCrypto!.createHash("sha256"),
    hkdfSync() {
      throw new Error("Not built in");
    },
  };
  const best = bestProvider(faulty);
  // Replaced functions are the portable ones by identity. `seal` and `open` can't show up here, as
  // `bestProvider` wraps them in new functions that choose by size.
  expect(functionNames.filter((name) => best[name] === portable[name])).toEqual(["hmacSha256", "hkdfSha256"]);
});

test("Base64url gives each byte string one text, and each text one byte string", () => {
  for (const length of [0, 1, 2, 3, 31, 32, 64]) {
    const bytes = randomBytes(length);
    const text = toB64(bytes);
    expect(text).toBe(Buffer.from(bytes).toString("base64url"));
    expect(fromB64(text)).toEqual(bytes);
  }
  // "A" carries 6 bits, less than a byte. "AB" gives one byte and leaves the bits 0001, and "AAB"
  // leaves 01; leftovers must be zero. The others hold characters outside the alphabet.
  for (const text of ["A", "AB=", "AB==", "AB", "AAB", "A+A/", "AA A", "AAAé"]) {
    expect(() => fromB64(text), text).toThrow();
  }
});

test("an error about opened text doesn't quote it", () => {
  expect(() => fromJson(utf8("our secret"))).toThrow(/^Not JSON$/);
});

test("contexts have one fixed layout, and no two share their bytes", () => {
  expect(Buffer.from(context("tolvex-x-v1", "é", 12)).toString("latin1")).toBe(
    "tolvex-x-v1\x01\0\0\0\x02\xc3\xa9\x02\0\0\0\x0212\0",
  );
  // Near misses: "bc" against "b" and "c" differs by the lengths, "1" against 1 only by the type
  // byte.
  const contexts = [
    context("a"),
    context("a", ""),
    context("a", "", ""),
    context("a", "bc"),
    context("a", "b", "c"),
    context("a", "1"),
    context("a", 1),
    context("ab"),
  ].map((bytes) => Buffer.from(bytes).toString("latin1"));
  for (const one of contexts) {
    // Not even with more bytes after them, as in a signature
    expect(contexts.filter((other) => other.startsWith(one))).toEqual([one]);
  }
});
