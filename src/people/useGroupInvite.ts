/*
 * Follows a group's invite token from loading to a preview, or to the reason why there is none. A
 * malformed token is answered at once, without a request.
 */
import { useEffect, useState } from "react";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { type GroupInvitePreview, GroupInviteToken } from "../model/conversations";

type GroupInvite =
  | { status: "loading" }
  /** The link was never one, or admits nobody any more. */
  | { status: "gone" }
  | { status: "failed"; message: string }
  | { status: "ready"; group: GroupInvitePreview };

/** What a group's link leads to. */
export function useGroupInvite(token: string): GroupInvite {
  const isToken = GroupInviteToken.safeParse(token).success;
  const [answer, setAnswer] = useState<{ token: string; invite: GroupInvite } | null>(null);
  useEffect(() => {
    if (!isToken) return;
    let isCurrent = true;
    // preview turns a failed request into a value, so there is nothing to catch here.
    void preview(token).then((invite) => isCurrent && setAnswer({ token, invite }));
    return () => {
      // A slow answer for an earlier token must not replace that of the present one.
      isCurrent = false;
    };
  }, [token, isToken]);

  if (!isToken) return { status: "gone" };
  // After a change of token the old answer is still in the state; comparing keeps the previous
  // group from showing.
  return answer?.token === token ? answer.invite : { status: "loading" };
}

async function preview(token: string): Promise<GroupInvite> {
  try {
    return { status: "ready", group: await api.groupInvites.preview(token) };
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return { status: "gone" };
    return { status: "failed", message: errorMessage(error) };
  }
}
