/*
 * Checks what becomes of the registration form's texts: either the tidied request or one message
 * per faulty field. The second table covers codes carried by a link, which are brought into one
 * spelling or dropped as an empty text.
 */
import { describe, expect, test } from "vitest";
import { inviteCodeFrom } from "../../model/inviteCode";
import { checkRegistration } from "./registration";

/**
 * The password has exactly 8 characters with its leading space. Trimmed it would have 7 and be
 * refused.
 */
const typed = {
  inviteCode: " bv-abcd 2345 ",
  username: " Alice_1 ",
  displayName: " Alice ",
  password: " 8 signs",
};

describe("a registration", () => {
  test("is sent tidied up, but for the password and the writing of the code", () => {
    expect(checkRegistration(typed)).toEqual({
      registration: {
        inviteCode: "bv-abcd 2345",
        username: "alice_1",
        displayName: "Alice",
        password: " 8 signs",
      },
    });
  });

  test.each([
    [{ username: "al" }, { username: "Use at least 3 characters" }],
    [{ username: "al-ice" }, { username: "Only lowercase letters, digits and underscores" }],
    [
      { displayName: "  ", password: "1234567" },
      { displayName: "This cannot be empty", password: "Use at least 8 characters" },
    ],
    [{ inviteCode: "BV-ABCD-2340" }, { inviteCode: "That does not look like an invite code (BV-XXXX-XXXX)" }],
    // Whether the code can be one is only said once everything else is in order.
    [{ inviteCode: "BV-ABCD-2340", username: "al" }, { username: "Use at least 3 characters" }],
  ])("%o is refused with %o", (change, faults) => {
    // toEqual also fails on a fault too many, so each row shows that the untouched fields pass.
    expect(checkRegistration({ ...typed, ...change })).toEqual({ faults });
  });
});

test.each([
  ["bvabcd2345", "BV-ABCD-2345"],
  ["ABCD-2345", "BV-ABCD-2345"],
  ["hello", ""],
  [undefined, ""],
])("a link that carries %s fills in %j", (carried, code) => {
  expect(inviteCodeFrom(carried)).toBe(code);
});
