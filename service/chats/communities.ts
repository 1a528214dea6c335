import { isGroupAdmin } from "../../src/model/conversations";
import type { CommunityGroupView } from "../../src/model/views";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { conversationView, tellOfChat } from "./conversationView";
import { joinGroup } from "./joining";
import { type ChatRow, chatRow, currentMemberIds, type Membership, memberRow } from "./membership";
import { adminOf, groupFor } from "./rights";

export const communityEndpoints = [
  signedIn("GET /conversations/{id}/community/groups", null, ({ store }, { userId }, { path }) => {
    const community = asCommunity(groupFor(store, path.id, userId));
    const groups = store.all<ChatRow>(
      "select * from conversations where community_id = ? order by created_at, id",
      community.id,
    );
    return { groups: groups.map((group) => groupView(store, group, userId)) };
  }),

  signedIn("PUT /conversations/{id}/community/groups/{groupId}", null, (change, { userId }, { path }) => {
    const community = asCommunity(adminOf(change.store, path.id, userId));
    const { chat: group } = adminOf(change.store, path.groupId, userId);
    if (group.community_id === community.id) return;
    if (group.variant === "community" || group.community_id) {
      throw new Failure("conflict", MESSAGES.inCommunity);
    }
    setCommunity(change, group.id, community.id);
  }),

  signedIn("DELETE /conversations/{id}/community/groups/{groupId}", null, (change, { userId }, { path }) => {
    const group = chatRow(change.store, path.groupId);
    if (group.community_id !== path.id) throw notFound();
    // Who runs the group decides about it, also after they have left the community.
    const member = memberRow(change.store, group.id, userId);
    const runsGroup = member?.left_at === null && isGroupAdmin(member.role);
    if (!runsGroup) adminOf(change.store, path.id, userId);
    setCommunity(change, group.id, null);
  }),

  signedIn("POST /conversations/{id}/community/join", null, (change, { userId }, { path }) => {
    const group = chatRow(change.store, path.id);
    if (!group.community_id) throw notFound();
    groupFor(change.store, group.community_id, userId);
    joinGroup(change, group.id, userId, userId, { fromCommunity: true });
    return conversationView(change.store, group.id, userId);
  }),
];

/** Once everybody has left it, nobody could let its groups go. */
export function freeGroupsOf(change: Change, communityId: string) {
  const groups = change.store.all<Pick<ChatRow, "id">>(
    "select id from conversations where community_id = ?",
    communityId,
  );
  for (const { id } of groups) setCommunity(change, id, null);
}

function asCommunity({ chat }: Membership): ChatRow {
  if (chat.variant !== "community") throw notFound();
  return chat;
}

function setCommunity(change: Change, groupId: string, communityId: string | null) {
  change.store.run(
    "update conversations set community_id = ?, updated_at = ? where id = ?",
    communityId,
    change.now,
    groupId,
  );
  tellOfChat(change, groupId, currentMemberIds(change.store, groupId));
}

function groupView(store: Store, group: ChatRow, userId: string): CommunityGroupView {
  const members = currentMemberIds(store, group.id);
  return {
    id: group.id,
    name: group.name,
    avatarBlobId: group.avatar_blob_id,
    memberCount: members.length,
    member: members.includes(userId),
  };
}
