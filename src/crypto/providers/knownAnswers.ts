/*
 * Tests single functions of a provider against fixed vectors, so that a caller can keep the good
 * ones and replace the rest. A table maps each function name to pairs of hex inputs and an
 * expected outcome. `answerOf` decodes the inputs, makes the call and reduces what happens to hex
 * text, a boolean or a refusal mark, which lets one strict comparison serve all functions. The
 * table's type demands an entry for every function of `CryptoProvider`.
 */
import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import type { CryptoProvider } from "./provider";

type FunctionName = keyof CryptoProvider;

/** Whether a function gives the published answers, and refuses what it must refuse. */
export function givesKnownAnswers(provider: CryptoProvider, name: FunctionName): boolean {
  // All pairs must match, and an empty list would pass, so each function needs at least one pair.
  return KNOWN_ANSWERS[name].every(([given, answer]) => answerOf(provider, name, given) === answer);
}

function answerOf(provider: CryptoProvider, name: FunctionName, given: string[]) {
  // The cast drops the parameter types: the compiler can't notice inputs that stand in the wrong
  // order in the table.
  const call = provider[name] as (...input: Uint8Array[]) => Uint8Array | boolean;
  try {
    const answer = call(...given.map((hex) => hexToBytes(hex)));
    // `bytesToHex` writes lower case, so expected answers must be in lower case too.
    return typeof answer === "boolean" ? answer : bytesToHex(answer);
  } catch {
    // Any error counts as a refusal, even a missing library function. Where bytes are expected the
    // mark matches nothing, and the function fails the check. Bad hex in the table also ends here,
    // and would go unnoticed in a pair that expects a refusal.
    return REFUSED;
  }
}

/**
 * Not a hex string, so no returned bytes can be mistaken for it.
 */
const REFUSED = "refused";

// RFC 8032, 7.1, third test
const SIGNING_SECRET = "c5a42b1e6cff00cb6cbe1ff0f18390338fae4f0723a630deeafe7afc8a040c84";
const SIGNING_PUBLIC = "fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025";
const SIGNATURE =
  "6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac" +
  "18ff9b538d16f290ae67f760984dc6594a7c15e9716ed28dc027beceea1ec40a";

// RFC 7748, 6.1
const ALICE_PUBLIC = "8520f0098930a754748b7ddcb43ef75a0dbf3a0d26381af4eba4a98eaa9b4e6a";
const BOB_SECRET = "5dafade0eaed6963904de9d7bc9a6208e7f665b912b9747ce6c2049c571ebee6";
const BOB_PUBLIC = "de9edb7d7b7dc1b4d35b61c2ece435373f8343c85b78674dadfc7e146f882b4f";

// draft-irtf-cfrg-xchacha, A.3.1
const CIPHER_KEY = "808182838485868788898a8b8c8d8e8f909192939495969798999a9b9c9d9e9f";
const NONCE = "404142434445464748494a4b4c4d4e4f5051525354555657";
const ASSOCIATED_DATA = "50515253c0c1c2c3c4c5c6c7";
/**
 * 114 bytes, so the cipher has to go on into a second 64-byte block.
 */
const PLAINTEXT =
  "4c616469657320616e642047656e746c656d656e206f662074686520636c6173" +
  "73206f66202739393a204966204920636f756c64206f6666657220796f75206f" +
  "6e6c79206f6e652074697020666f7220746865206675747572652c2073756e73" +
  "637265656e20776f756c642062652069742e";
const CIPHERTEXT =
  "bd6d179d3e83d43b9576579493c0e939572a1700252bfaccbed2902c21396cbb" +
  "731c7f1b0b4aa6440bf3a82f4eda7e39ae64c6708c54c216cb96b72e1213b452" +
  "2f8c9ba40db5d945b11b69b982c1bb9e3f3fac2bc369488f76b2383565d3fff9" +
  "21f9664c97637da9768812f615c68b13b52e";
/**
 * Also given to `open` alone, as a ciphertext without text: its 16 bytes are long enough, so only
 * the tag check can refuse them.
 */
const TAG = "c0875924c1c7987947deafd8780acf49";
/**
 * Differs from the right tag in the last bit only (49 against 48), so a comparison that skips the
 * end would be found out.
 */
const WRONG_TAG = "c0875924c1c7987947deafd8780acf48";

const KNOWN_ANSWERS: Record<FunctionName, [given: string[], answer: string | boolean][]> = {
  // FIPS 180-4, "abc"
  sha256: [[["616263"], "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"]],
  sha512: [
    [
      ["616263"],
      "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a" +
        "2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f",
    ],
  ],
  // RFC 4231, cases 2 and 6
  hmacSha256: [
    [
      ["4a656665", "7768617420646f2079612077616e7420666f72206e6f7468696e673f"],
      "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843",
    ],
    [
      [
        "aa".repeat(131),
        "54657374205573696e67204c6172676572205468616e20426c6f636b2d53697a65204b6579202d2048617368204b6579204669727374",
      ],
      "60e431591ee0b67f0d8a26aacbf5b77f8e0bc6213728c5140546040f0ee37f54",
    ],
  ],
  // RFC 5869, cases 1 and 3
  hkdfSha256: [
    [
      ["0b".repeat(22), "000102030405060708090a0b0c", "f0f1f2f3f4f5f6f7f8f9"],
      "3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf",
    ],
    [["0b".repeat(22), "", ""], "8da4e775a563c18f715f802a063c5a31b8a11f5c5ee1879ec3454e5f3c738d2d"],
  ],
  signingPublicKey: [[[SIGNING_SECRET], SIGNING_PUBLIC]],
  sign: [[["af82", SIGNING_SECRET], SIGNATURE]],
  verify: [
    [[SIGNATURE, "af82", SIGNING_PUBLIC], true],
    [[SIGNATURE, "af83", SIGNING_PUBLIC], false],
  ],
  agreementPublicKey: [[[BOB_SECRET], BOB_PUBLIC]],
  sharedSecret: [
    [[BOB_SECRET, ALICE_PUBLIC], "4a5a2c0d4eaf78d3bb62920725a17ba97daac1fa1ee86fda5540968d09d91c47"],
    // A key that would make the secret zero for everybody
    [[BOB_SECRET, "00".repeat(32)], REFUSED],
  ],
  seal: [[[CIPHER_KEY, NONCE, PLAINTEXT, ASSOCIATED_DATA], CIPHERTEXT + TAG]],
  open: [
    [[CIPHER_KEY, NONCE, CIPHERTEXT + TAG, ASSOCIATED_DATA], PLAINTEXT],
    [[CIPHER_KEY, NONCE, CIPHERTEXT + WRONG_TAG, ASSOCIATED_DATA], REFUSED],
    [[CIPHER_KEY, NONCE, TAG, ASSOCIATED_DATA], REFUSED],
  ],
};
