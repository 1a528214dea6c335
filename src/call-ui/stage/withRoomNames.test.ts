/*
 * Checks where a name comes from for a known person, a stranger, and guests with and without a
 * name.
 */
import { expect, test } from "vitest";
import { withRoomNames } from "./withRoomNames";

const known = new Map([["ana", { displayName: "Ana Müller", avatarBlobId: "photo" }]]);

test("the media room names whom this phone doesn't know", () => {
  const people = [
    { id: "ana", name: "somebody else" },
    { id: "ben", name: "Ben" },
    { id: "guest-1", name: "Cleo" },
    { id: "guest-2", name: "" },
  ];
  const names = [...withRoomNames(known, people).values()].map(({ displayName }) => displayName);
  expect(names).toEqual(["Ana Müller", "Ben", "Cleo (guest)", "Someone (guest)"]);
  // Ana alone is known already, so the very same map has to come back, not an equal copy.
  expect(withRoomNames(known, people.slice(0, 1))).toBe(known);
});
