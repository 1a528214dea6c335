/*
 * Serves sign-up, sign-in and a person's own profile. Registering and logging in both end in
 * signIn, which makes a new device and answers with its token together with the person's own view
 * of the account. Registering spends an invite and writes the user first, all on the same change.
 * The /me endpoints take the user id from the asker, not from the request.
 */
import { z } from "zod";
import {
  type AuthResponse,
  type DeviceInfo,
  LoginRequest,
  RegisterRequest,
  UpdateMeRequest,
} from "../../src/model/account";
import { uuidv7 } from "../../src/model/ids";
import type { Change } from "../Change";
import { open, signedIn } from "../endpoint";
import { Failure } from "../failure";
import { requireBlobs } from "../media/blobs";
import { MESSAGES } from "../messages";
import { tellSharing } from "../people/presence";
import { addDevice } from "./devices";
import { spendInvite } from "./invites";
import { hashPassword, matchesPassword } from "./passwords";
import { addUser, meOf, updateMe } from "./users";

/** A name or password that no account can have is a wrong one, not a malformed one. */
const Login = LoginRequest.extend({ username: z.string().trim().toLowerCase(), password: z.string() });

export const accountEndpoints = [
  open("GET /healthz", null, ({ settings }) => ({
    ok: true,
    passkeys: settings.passkeys,
    computers: settings.computers,
  })),

  open("POST /auth/register", RegisterRequest, (change, _, { body }) => {
    // Asked before the invite is spent. Deleted accounts don't hold a name here, because emptyUser
    // replaces theirs with the id.
    if (change.store.first("select 1 from users where username = ?", body.username)) {
      throw new Failure("username_taken", MESSAGES.usernameTaken);
    }
    // The id is made ahead of the user row because the invite records who used it.
    const userId = uuidv7(change.now);
    spendInvite(change, body.inviteCode, userId);
    addUser(change, userId, body.username, body.displayName, hashPassword(body.password));
    return signIn(change, userId, body.device);
  }),

  open("POST /auth/login", Login, (change, _, { body }) => {
    const user = change.store.first<{ id: string; password: string }>(
      "select id, password from users where username = ? and deleted_at is null",
      body.username,
    );
    // Not 401: that one signs a phone out and wipes its data.
    if (!user || !matchesPassword(body.password, user.password))
      throw new Failure("forbidden", MESSAGES.wrongLogin);
    return signIn(change, user.id, body.device);
  }),

  signedIn("GET /me", null, (change, asker) => meOf(change.store, asker.userId)),

  signedIn("PATCH /me", UpdateMeRequest, (change, asker, { body }) => {
    requireBlobs(change.store, [body.avatarBlobId, body.coverBlobId]);
    updateMe(change, asker.userId, body);
    // Only undefined means "not sent": switching to false is a change that has to be told too. It
    // follows updateMe so that the new setting is already stored.
    if (body.sharesPresence !== undefined) tellSharing(change, asker.userId);
    return meOf(change.store, asker.userId);
  }),
];

/**
 * meOf reads the user row back from the store, so when registering, addUser must have run before
 * this.
 */
function signIn(change: Change, userId: string, info: DeviceInfo): AuthResponse {
  return { ...addDevice(change, userId, info), user: meOf(change.store, userId) };
}
