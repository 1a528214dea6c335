/*
 * Makes, lists, revokes and spends the codes that registering asks for. An invite is open while it
 * is neither used nor revoked and its end has not come; these states are worked out from the time
 * columns in each query, not stored as a status. A code is told once, in the answer to making it,
 * and inviteView leaves it out of later lists. Spending happens in the same change that adds the
 * user.
 */
import { randomInt } from "node:crypto";
import { CreateInviteRequest, type InviteView } from "../../src/model/account";
import { uuidv7 } from "../../src/model/ids";
import { formatInviteCode, INVITE_ALPHABET, normalizeInviteCode } from "../../src/model/inviteCode";
import { LIMITS } from "../../src/model/limits";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";

const LIFETIME_MS = LIMITS.APP_INVITE_DAYS * 24 * 60 * 60 * 1000;

/** Lets two people try the app on one machine without asking anybody; see `allowPlaying`. */
export const PLAY_CODE = "PLAY2345";

/**
 * Times are in milliseconds. A null expires_at means no end; a null used_at or revoked_at means it
 * has not happened.
 */
type InviteRow = {
  id: string;
  code: string;
  note: string | null;
  created_at: number;
  expires_at: number | null;
  used_at: number | null;
  used_by: string | null;
  revoked_at: number | null;
};

export const inviteEndpoints = [
  signedIn("GET /invites", null, (change, asker) => {
    const rows = change.store.all<InviteRow>(
      "select * from invites where created_by = ? order by created_at desc, id desc",
      asker.userId,
    );
    return { invites: rows.map(inviteView) };
  }),

  signedIn("POST /invites", CreateInviteRequest, (change, asker, { body }) => {
    // Expired invites don't count, so places under the limit come free with time as well as by use
    // or revoking.
    const open = change.store.first<{ count: number }>(
      "select count(*) as count from invites where created_by = ? and used_at is null and revoked_at is null and expires_at > ?",
      asker.userId,
      change.now,
    );
    if (open!.count >= LIMITS.MAX_OPEN_INVITES) throw new Failure("conflict", MESSAGES.inviteLimit);
    // An empty note is stored as null, like a missing one.
    return addInvite(change, asker.userId, body.note || null);
  }),

  signedIn("DELETE /invites/{id}", null, (change, asker, { path }) => {
    // The conditions sit in the update itself, and the number of changed rows tells the outcome.
    // Zero covers an unknown id, another person's invite and one already used or revoked, all
    // answered alike. An expired invite can still be revoked.
    const revoked = change.store.run(
      "update invites set revoked_at = ? where id = ? and created_by = ? and used_at is null and revoked_at is null",
      change.now,
      path.id,
      asker.userId,
    );
    if (revoked === 0) throw notFound();
  }),
];

/**
 * The code is stored as eight bare characters and formatted only for the answer, so spendInvite
 * has to normalize what people type before it compares. A null createdBy makes an invite that
 * appears in nobody's list.
 */
export function addInvite(change: Change, createdBy: string | null, note: string | null) {
  const row = {
    id: uuidv7(change.now),
    code: Array.from({ length: 8 }, () => INVITE_ALPHABET[randomInt(INVITE_ALPHABET.length)]).join(""),
    created_by: createdBy,
    note,
    created_at: change.now,
    expires_at: change.now + LIFETIME_MS,
    used_at: null,
    used_by: null,
    revoked_at: null,
  };
  change.store.put("invites", row);
  return { code: formatInviteCode(row.code), invite: inviteView(row) };
}

/** An invite without an end that is never used up. */
export function allowPlaying(change: Change) {
  // No expires_at is given; spendInvite accepts that as an invite without an end.
  change.store.put("invites", { id: uuidv7(change.now), code: PLAY_CODE, created_at: change.now });
}

/**
 * Throws the same failure for a code that can't be normalized, is unknown, used, revoked or
 * expired. At exactly expires_at it is already too late. The caller passes the id of a user who
 * need not have a row yet.
 */
export function spendInvite(change: Change, typed: string, userId: string) {
  const code = normalizeInviteCode(typed);
  const invite =
    code &&
    change.store.first<{ id: string }>(
      `select id from invites where code = ? and used_at is null and revoked_at is null
       and (expires_at is null or expires_at > ?)`,
      code,
      change.now,
    );
  if (!invite) throw new Failure("invalid_invite", MESSAGES.inviteInvalid);
  // Leaves before the row is marked as used, so the next person can spend it too. The lookup above
  // still has to find it, so the code works only where its row exists.
  if (code === PLAY_CODE) return;
  change.store.run("update invites set used_at = ?, used_by = ? where id = ?", change.now, userId, invite.id);
}

function inviteView(row: InviteRow): InviteView {
  const time = (at: number | null) => (at === null ? null : new Date(at).toISOString());
  return {
    id: row.id,
    note: row.note,
    createdAt: new Date(row.created_at).toISOString(),
    expiresAt: time(row.expires_at),
    usedAt: time(row.used_at),
    usedBy: row.used_by,
    revokedAt: time(row.revoked_at),
  };
}
