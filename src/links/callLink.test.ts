/*
 * Checks that one link secret leads to the same id, key and address each time, and that the name
 * sealed with it opens with that secret alone. The last test keeps the call ids made from links
 * distinguishable from the bare link ids.
 */
import { expect, test } from "vitest";
import { toB64 } from "../crypto/primitives";
import { LIMITS } from "../model/limits";
import {
  callLinkId,
  callLinkKey,
  callLinkSecretOf,
  callLinkUrl,
  newCallLinkSecret,
  openCallLinkName,
  sealCallLinkName,
} from "./callLink";
import { isLinkCall, linkCallId, linkOf } from "./linkCallId";

/**
 * Fixed bytes, so that the derived values below can be written out. If these change, links already
 * shared would lead elsewhere.
 */
const secret = Uint8Array.from({ length: 16 }, (_, index) => index);

test("every phone derives the same from a link", () => {
  expect(callLinkId(secret)).toBe("31e26b65780e4e14c8c95473912e6151");
  expect(toB64(callLinkKey(secret))).toBe("foGrsN3Hkt_tTPcnLcCRIQ3wYSyksRAgxvRXx8UnjWf");
  expect(callLinkSecretOf(callLinkUrl(secret))).toEqual(secret);
});

test("a link's name opens for its holders only", () => {
  const sealed = sealCallLinkName(secret, "Sunday call");
  expect(openCallLinkName(secret, sealed)).toBe("Sunday call");
  expect(openCallLinkName(newCallLinkSecret(), sealed)).toBeNull();
  // The last entry is a genuine sealed name with its final four characters replaced, so damage at
  // the end alone must already refuse it.
  for (const broken of [null, "", "AAAA", "no Base64url!", `${sealed.slice(0, -4)}AAAA`]) {
    expect(openCallLinkName(secret, broken)).toBeNull();
  }
});

test("what somebody else sealed as a name is cut to the length of names", () => {
  const long = "x".repeat(LIMITS.MAX_CALL_LINK_NAME_CHARS + 1);
  expect(openCallLinkName(secret, sealCallLinkName(secret, long))).toBe(long.slice(1));
  expect(openCallLinkName(secret, sealCallLinkName(secret, ""))).toBeNull();
});

test("calls of links stand apart from those of chats", () => {
  const id = callLinkId(secret);
  expect(linkOf(linkCallId(id))).toBe(id);
  expect(isLinkCall(id)).toBe(false);
  expect(linkOf(id)).toBeNull();
});
