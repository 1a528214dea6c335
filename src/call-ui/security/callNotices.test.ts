/*
 * Pins the wording for a plain call by who is waited for: others are named before oneself, and
 * from the third on only counted. The second row expects the phone's wording, so the platform must
 * not be web.
 */
import { expect, test } from "vitest";
import { plainCallNotice } from "./callNotices";

const nameOf = (id: string) => `${id[0]!.toUpperCase()}${id.slice(1)}`;

test.each([
  [[], "Not end-to-end encrypted"],
  [["me"], "Not end-to-end encrypted: set up encryption on this phone"],
  [["me", "ana"], "Not end-to-end encrypted: Ana needs to update Tolvex"],
  [["ana", "ben"], "Not end-to-end encrypted: Ana and Ben need to update Tolvex"],
  [["ana", "ben", "cleo"], "Not end-to-end encrypted: Ana, Ben and 1 more need to update Tolvex"],
])("when the call waits for %j, it says so", (waitingFor, notice) => {
  expect(plainCallNotice(waitingFor, "me", nameOf)).toBe(notice);
});
