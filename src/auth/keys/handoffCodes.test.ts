/*
 * Checks the texts of both kinds of code and the boxes sealed for them: what was written is read
 * back, and near misses are refused. One key pair and fixed ids serve all tests, so a failure to
 * open comes from the one thing a case changes.
 */
import { expect, test } from "vitest";
import { agreementKeyPair, context, randomBytes, toB64, utf8 } from "../../crypto/primitives";
import { box } from "../../crypto/sealedBox";
import { HandoffBox } from "../../model/keys";
import {
  handoffCodeText,
  linkCodeText,
  openHandoff,
  openLink,
  parseHandoffCode,
  parseLinkCode,
  sealHandoff,
  sealLink,
} from "./handoffCodes";

const own = agreementKeyPair();
const { publicKey } = own;
/**
 * As long as an id may be, so one more letter makes it invalid.
 */
const deviceId = "a".repeat(64);
const linkId = "0190c1e2-0000-7000-8000-00000000000a";
const entropy = randomBytes(16);

test("codes are read back, and nothing else passes for one", () => {
  const handoff = handoffCodeText({ deviceId, publicKey });
  const link = linkCodeText({ linkId, publicKey });
  expect(parseHandoffCode(handoff)).toEqual({ deviceId, publicKey });
  expect(parseLinkCode(link)).toEqual({ linkId, publicKey });
  // 14 characters of prefix, 36 of id, a colon, and 43 for the 32 bytes of the key in base64
  // without padding.
  expect(link).toHaveLength(94);

  // Each one breaks a single rule of the format, such as the prefix, the version, the length or
  // case of the id, the number of parts, or the length of the key.
  for (const foreign of [
    link,
    handoff.toUpperCase(),
    handoff.replace(":1:", ":2:"),
    handoff.replace(":a", ":aa"),
    handoff.replace(":a", ":A"),
    `${handoff}:x`,
    handoff.slice(0, handoff.lastIndexOf(":")),
    handoff.slice(0, -1),
    `${handoff}AA`,
    `${handoff.slice(0, -1)}!`,
    "https://tolvex.example",
    "",
  ]) {
    expect(parseHandoffCode(foreign), foreign).toBeNull();
  }
  expect(parseLinkCode(link.replace("a:", "A:"))).toBeNull();
  expect(parseLinkCode(link.replace("a:", ":"))).toBeNull();
});

test("only the device that showed the code opens the box", () => {
  const handoff = sealHandoff(entropy, { deviceId, publicKey });
  const link = sealLink(entropy, { linkId, publicKey });
  // 36 bytes of JSON and 16 that sealing adds make 52, which is 70 characters in base64.
  expect(HandoffBox.parse(handoff).c).toHaveLength(70);
  expect(openHandoff(handoff, own, deviceId)).toEqual(entropy);
  expect(openLink(link, own, linkId)).toEqual(entropy);
  // Sealing the same entropy twice must not give the same box.
  expect(sealLink(entropy, { linkId, publicKey })).not.toEqual(link);

  expect(() => openHandoff(handoff, own, "another")).toThrow();
  expect(() => openHandoff(handoff, agreementKeyPair(), deviceId)).toThrow();
  expect(() => openLink({ ...link, n: handoff.n }, own, linkId)).toThrow();
  expect(() => openLink(handoff, own, deviceId)).toThrow(); // the other road
});

test.each([{ v: 2, e: toB64(entropy) }, { v: 1, e: toB64(entropy.slice(1)) }, { v: 1, e: 5 }, null])(
  "refuses the contents %j",
  (payload) => {
    // Sealed by hand with the right key and purpose, so the box does open and only the check of
    // its contents can refuse it.
    const sealed = box(utf8(JSON.stringify(payload)), publicKey, context("tolvex-link-v1", linkId));
    const [e, n, c] = [sealed.ephemeral, sealed.nonce, sealed.ciphertext].map(toB64);
    expect(() => openLink({ e, n, c }, own, linkId)).toThrow("Not a hand-off this app knows");
  },
);
