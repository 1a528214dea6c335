import { type Endpoint, open, signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";

/** Passkeys belong to a web address of one's own, which a service on this machine does not have. */
export const passkeyEndpoints: Endpoint[] = [
  open("POST /auth/passkey/options", null, refuse),
  open("POST /auth/passkey", null, refuse),
  signedIn("GET /me/passkeys", null, refuse),
  signedIn("POST /me/passkeys", null, refuse),
  signedIn("POST /me/passkeys/options", null, refuse),
  signedIn("DELETE /me/passkeys/{id}", null, refuse),
];

function refuse(): never {
  throw new Failure("not_configured", MESSAGES.noPasskeys);
}
