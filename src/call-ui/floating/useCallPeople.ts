/*
 * Works out title, face and kind of a call from its conversation id, the chat's facts and the
 * call's state. Links are settled first, then groups; what remains is treated as a direct call,
 * also while the conversation is not known.
 */
import { linkCallName } from "../../calls/linkCalls";
import { useLiveFacts } from "../../chats/useLiveFacts";
import { t } from "../../foundation/i18n";
import { isLinkCall } from "../../links/linkCallId";
import type { CallState } from "../../model/callState";

/** Who a call is with. */
export interface CallPeople {
  title: string;
  /** Also the call of a link. */
  isGroup: boolean;
  /** In the call of a direct chat. */
  otherId: string | null;
  face: { id: string; name: string; avatarBlobId?: string | null };
}

export function useCallPeople(conversationId: string, call: CallState | null, meId: string): CallPeople {
  const { conversation, title: chatTitle, usersById, activeMemberIds } = useLiveFacts(conversationId, meId);
  if (isLinkCall(conversationId)) {
    const title = linkCallName(conversationId) ?? t("Call link");
    return { title, isGroup: true, otherId: null, face: { id: conversationId, name: title } };
  }
  // Without a conversation there is no chat title to rely on, so a general word stands in.
  const title = conversation ? chatTitle : t("Call");
  if (conversation?.kind === "group") {
    const { avatarBlobId } = conversation;
    return { title, isGroup: true, otherId: null, face: { id: conversationId, name: title, avatarBlobId } };
  }
  // The order decides: whoever takes part comes before whoever is rung, and both before the chat's
  // members. With only this person in the call and Ana ringing, Ana is found. Without a call, the
  // members alone decide.
  const ids = [...(call?.participants ?? []), ...(call?.ringing ?? []), ...activeMemberIds];
  const otherId = ids.find((id) => id !== meId) ?? null;
  const other = usersById.get(otherId ?? "");
  // If nobody else is found, the conversation's id and the title stand in, so the face still has
  // an id and a name.
  return {
    ...{ title, isGroup: false, otherId },
    face: {
      id: otherId ?? conversationId,
      name: other?.displayName ?? title,
      avatarBlobId: other?.avatarBlobId,
    },
  };
}
