import { UpdateConversationRequest, UpdatePermissionsRequest } from "../../src/model/conversations";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { requireBlobs } from "../media/blobs";
import { MESSAGES } from "../messages";
import { conversationView, tellOfChat } from "./conversationView";
import { addEvent } from "./events";
import { type ChatRow, currentMemberIds, memberIn } from "./membership";
import { adminOf, permissionsOf, requireRight } from "./rights";

/** What changes nothing causes no event: a request sent twice would show two notices. */
export const chatSettingEndpoints = [
  signedIn("PATCH /conversations/{id}", UpdateConversationRequest, (change, { userId }, { path, body }) => {
    const { chat, member } = memberIn(change.store, path.id, userId);
    const { name, expireSeconds, avatarBlobId, welcome } = body;
    requireRight("editInfo", chat, member);
    const isForGroups = name !== undefined || avatarBlobId !== undefined || welcome !== undefined;
    if (chat.kind === "direct" && isForGroups) throw new Failure("forbidden", MESSAGES.notAllowed);

    requireBlobs(change.store, [avatarBlobId]);

    if (name !== undefined && set(change, chat, "name", name)) {
      addEvent(change, chat.id, userId, { type: "conversation.renamed", name });
    }
    if (expireSeconds !== undefined && set(change, chat, "expire_seconds", expireSeconds)) {
      addEvent(change, chat.id, userId, { type: "conversation.expiry", expireSeconds });
    }
    const hasNewPhoto = avatarBlobId !== undefined && set(change, chat, "avatar_blob_id", avatarBlobId);
    const hasNewWelcome = welcome !== undefined && set(change, chat, "welcome", welcome || null);
    if (hasNewPhoto || hasNewWelcome) tellOfChat(change, chat.id, currentMemberIds(change.store, chat.id));
    return conversationView(change.store, chat.id, userId);
  }),

  signedIn(
    "PATCH /conversations/{id}/permissions",
    UpdatePermissionsRequest,
    (change, { userId }, { path, body }) => {
      const { chat } = adminOf(change.store, path.id, userId);
      const { postMessages, ...rights } = body;
      const permissions = permissionsOf(chat);
      for (const permission of ["addMembers", "editInfo", "pinMessages"] as const) {
        const value = rights[permission];
        if (value === undefined || value === permissions[permission]) continue;
        permissions[permission] = value;
        set(change, chat, "permissions", JSON.stringify(permissions));
        addEvent(change, chat.id, userId, { type: "conversation.permission", permission, value });
      }
      if (postMessages !== undefined && set(change, chat, "post_messages", postMessages)) {
        addEvent(change, chat.id, userId, { type: "conversation.posting", who: postMessages });
      }
      return conversationView(change.store, chat.id, userId);
    },
  ),
];

type Setting = "name" | "expire_seconds" | "avatar_blob_id" | "welcome" | "permissions" | "post_messages";

/** False when it was so already. */
function set(
  { store, now }: Change,
  chat: ChatRow,
  setting: Setting,
  value: string | number | null,
): boolean {
  if (chat[setting] === value) return false;
  store.run(`update conversations set ${setting} = ?, updated_at = ? where id = ?`, value, now, chat.id);
  return true;
}
