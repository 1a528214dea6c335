import { expect, test } from "vitest";
import type { InviteView } from "../../model/account";
import { inviteStatus } from "./inviteStatus";

const now = Date.parse("2027-05-12T12:00:00Z");
const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

const endsIn = (ms: number) => ({ expiresAt: new Date(now + ms).toISOString() });
const revoked = { revokedAt: "2027-05-11T12:00:00Z" };

test.each<[Partial<InviteView>, string, string]>([
  [{}, "open", "Unused"],
  [endsIn(20 * MINUTE_MS), "open", "Unused · 1 hour left"],
  [endsIn(90 * MINUTE_MS), "open", "Unused · 2 hours left"],
  [endsIn(24 * HOUR_MS - 20 * MINUTE_MS), "open", "Unused · 24 hours left"],
  [endsIn(24 * HOUR_MS), "open", "Unused · 1 day left"],
  [endsIn(36 * HOUR_MS), "open", "Unused · 2 days left"],
  [endsIn(0), "over", "Expired"],
  [{ ...endsIn(-1), ...revoked }, "over", "Revoked"],
  [{ usedBy: "ben", ...revoked }, "used", "Joined · Ben"],
  [{ usedBy: "stranger" }, "used", "Joined · someone"],
])("an invite with %o is %s: %s", (fields, state, text) => {
  const invite = { usedBy: null, revokedAt: null, expiresAt: null, ...fields } as InviteView;
  const nameOf = (userId: string) => (userId === "ben" ? "Ben" : null);
  expect(inviteStatus(invite, nameOf, now)).toEqual({ state, text });
});
