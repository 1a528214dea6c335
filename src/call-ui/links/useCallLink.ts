/*
 * Turns the token of a call link into a state that a screen can draw. The token yields a secret,
 * the secret yields the id to ask the server for, and the same secret opens the name in the
 * answer. A token without a secret is gone at once, with no request.
 */
import { useEffect, useMemo, useState } from "react";
import { ApiError } from "../../foundation/api";
import { LINK_SCHEME } from "../../foundation/config";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { callLinkId, callLinkSecretOf, openCallLinkName } from "../../links/callLink";
import type { CallLinkView } from "../../model/calls";

type CallLink =
  | { status: "loading" }
  /** The link was never one, or is there no more. */
  | { status: "gone" }
  | { status: "failed"; message: string }
  | { status: "ready"; secret: Uint8Array; name: string | null; view: CallLinkView };

/** What a call link leads to, by the token that stands in it. */
export function useCallLink(token: string): CallLink {
  const secret = useMemo(() => callLinkSecretOf(`${LINK_SCHEME}://call#${token}`), [token]);
  const [link, setLink] = useState<CallLink>({ status: "loading" });
  useEffect(() => {
    if (!secret) return;
    let isCurrent = true;
    // An answer that comes after the secret changed or the screen went away is dropped.
    void look(secret).then((next) => isCurrent && setLink(next));
    return () => {
      isCurrent = false;
    };
  }, [secret]);
  return secret ? link : { status: "gone" };
}

async function look(secret: Uint8Array): Promise<CallLink> {
  try {
    const view = await api.callLinks.get(callLinkId(secret));
    return { status: "ready", secret, name: openCallLinkName(secret, view.name), view };
  } catch (error) {
    // Only a 404 means gone. Other errors, also one thrown while opening the name, end as failed
    // with a message.
    if (error instanceof ApiError && error.status === 404) return { status: "gone" };
    return { status: "failed", message: errorMessage(error) };
  }
}
