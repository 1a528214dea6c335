/*
 * Stores four people the way a sync does, reads them back with listUsers and filters them with
 * isFoundBy, which tests order and matching together.
 */
import { expect, test } from "vitest";
import { db } from "../db/connection";
import { listUsers } from "../db/peopleQueries";
import { applyUsers } from "../sync/incoming/applyUsers";
import { snapshotFor } from "../sync/testing/records";
import { isFoundBy } from "./names";

test.each([
  ["", ["ana", "Ángel", "Ben", "Zoë"]],
  ["angel", ["Ángel"]],
  ["ZOÉ", ["Zoë"]],
  [" @be", ["Ben"]],
])("searching friends for %j finds %j, in the order of an address book", (search, names) => {
  // Sorted neither by username nor by name, so the expected order has to come from listUsers.
  const people = Object.entries({ ben: "Ben", zoe: "Zoë", ana: "ana", gelo: "Ángel" });
  const users = people.map(([username, displayName]) => ({
    ...snapshotFor(username).me,
    username,
    displayName,
  }));
  applyUsers(db, users);
  const found = listUsers(db).filter((user) => isFoundBy(search, user));
  expect(found.map(({ displayName }) => displayName)).toEqual(names);
});
