import { randomBytes } from "node:crypto";
import type { GroupInvitePreview } from "../../src/model/conversations";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { conversationView } from "./conversationView";
import { joinGroup } from "./joining";
import { type ChatRow, currentMemberIds } from "./membership";
import { groupFor, requireRight } from "./rights";

export const inviteLinkEndpoints = [
  signedIn("GET /conversations/{id}/invite-link", null, ({ store }, { userId }, { path }) => ({
    token: groupToInviteTo(store, path.id, userId).invite_token,
  })),

  signedIn("POST /conversations/{id}/invite-link", null, ({ store }, { userId }, { path }) => {
    const { id } = groupToInviteTo(store, path.id, userId);
    const token = randomBytes(16).toString("base64url");
    store.run("update conversations set invite_token = ? where id = ?", token, id);
    return { token };
  }),

  signedIn("DELETE /conversations/{id}/invite-link", null, ({ store }, { userId }, { path }) => {
    const { id } = groupToInviteTo(store, path.id, userId);
    store.run("update conversations set invite_token = null where id = ?", id);
  }),

  signedIn("GET /group-invites/{token}", null, ({ store }, { userId }, { path }): GroupInvitePreview => {
    const group = groupOfToken(store, path.token);
    const members = currentMemberIds(store, group.id);
    return {
      conversationId: group.id,
      name: group.name,
      avatarBlobId: group.avatar_blob_id,
      memberCount: members.length,
      member: members.includes(userId),
    };
  }),

  signedIn("POST /group-invites/{token}/join", null, (change, { userId }, { path }) => {
    const { id } = groupOfToken(change.store, path.token);
    joinGroup(change, id, userId, userId, { via: "link" });
    return conversationView(change.store, id, userId);
  }),
];

function groupToInviteTo(store: Store, chatId: string, userId: string): ChatRow {
  const { chat, member } = groupFor(store, chatId, userId);
  requireRight("addMembers", chat, member);
  return chat;
}

function groupOfToken(store: Store, token: string): ChatRow {
  const group = store.first<ChatRow>("select * from conversations where invite_token = ?", token);
  if (!group) throw new Failure("not_found", MESSAGES.groupLinkGone);
  return group;
}
