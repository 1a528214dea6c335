import { toB64 } from "../crypto/primitives";
import { appLink, tokenInLink } from "./appLinks";
import { callLinkSecretOf } from "./callLink";

/** Where a link leads that came from outside the app. The screens behind it check the token again. */
export function redirectSystemPath({ path }: { path: string }): string {
  const secret = callLinkSecretOf(path);
  if (secret) return `/call-link?k=${toB64(secret)}`;
  const token = groupInviteTokenOf(path);
  if (token) return `/group-invite?t=${token}`;
  return path;
}

export function groupInviteUrl(token: string): string {
  return appLink("group", token);
}

/** The token of the first group link anywhere in the text. */
export function groupInviteTokenOf(text: string): string | null {
  return tokenInLink("group", text);
}
