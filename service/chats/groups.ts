import {
  AddMembersRequest,
  CreateGroupRequest,
  canRemoveMember,
  DEFAULT_GROUP_PERMISSIONS,
  SetRoleRequest,
} from "../../src/model/conversations";
import { uuidv7 } from "../../src/model/ids";
import { LIMITS } from "../../src/model/limits";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import { hasBlocked } from "../people/blocking";
import { conversationView, tellOfChat } from "./conversationView";
import { addEvent } from "./events";
import { joinGroup, requireAccount } from "./joining";
import { leaveGroup, setRole } from "./leaving";
import { memberRow } from "./membership";
import { addChat, putMember } from "./newChats";
import { groupFor, requireRight } from "./rights";
import { openSpan } from "./sight";

const ADMINS_DECIDE = { addMembers: "admins", editInfo: "admins", pinMessages: "admins" } as const;

export const groupEndpoints = [
  signedIn("POST /conversations", CreateGroupRequest, (change, { userId }, { body }) => {
    const chatId = createGroup(change, userId, body);
    return conversationView(change.store, chatId, userId);
  }),

  signedIn("POST /conversations/{id}/members", AddMembersRequest, (change, { userId }, { path, body }) => {
    const { chat, member } = groupFor(change.store, path.id, userId);
    requireRight("addMembers", chat, member);
    for (const newcomerId of new Set(body.userIds)) {
      refuseBlocked(change, newcomerId, userId);
      joinGroup(change, chat.id, newcomerId, userId, { sharesHistory: body.shareHistory });
    }
    return conversationView(change.store, chat.id, userId);
  }),

  signedIn("DELETE /conversations/{id}/members/{userId}", null, (change, asker, { path }) => {
    const { chat, member } = groupFor(change.store, path.id, asker.userId);
    const removed = memberRow(change.store, chat.id, path.userId);
    if (removed?.left_at !== null) throw notFound();
    if (!canRemoveMember(member.role, removed.role)) throw new Failure("forbidden", MESSAGES.adminsOnly);
    leaveGroup(change, chat.id, path.userId, asker.userId);
  }),

  signedIn("POST /conversations/{id}/leave", null, (change, { userId }, { path }) => {
    groupFor(change.store, path.id, userId);
    leaveGroup(change, path.id, userId, userId);
  }),

  signedIn(
    "PUT /conversations/{id}/members/{userId}/role",
    SetRoleRequest,
    (change, asker, { path, body: { role } }) => {
      const { chat, member } = groupFor(change.store, path.id, asker.userId);
      const other = memberRow(change.store, chat.id, path.userId);
      if (other?.left_at !== null) throw notFound();
      if (member.role !== "owner" || other.role === "owner") {
        throw new Failure("forbidden", MESSAGES.notAllowed);
      }
      if (other.role !== role) setRole(change, chat.id, path.userId, asker.userId, role);
      return conversationView(change.store, chat.id, asker.userId);
    },
  ),
];

export function createGroup(
  change: Change,
  ownerId: string,
  { name, memberIds, variant }: CreateGroupRequest,
) {
  const others = [...new Set(memberIds)].filter((id) => id !== ownerId);
  if (others.length >= LIMITS.MAX_GROUP_MEMBERS) throw new Failure("conflict", MESSAGES.groupFull);
  const chatId = uuidv7(change.now);
  addChat(change, {
    id: chatId,
    kind: "group",
    name,
    variant: variant ?? null,
    created_by: ownerId,
    permissions: variant ? ADMINS_DECIDE : DEFAULT_GROUP_PERMISSIONS,
    post_messages: variant ? "admins" : "everyone",
  });
  // All are in it before the first event, so that each hears who made the group.
  const people = [ownerId, ...others];
  for (const userId of people) {
    requireAccount(change, userId);
    refuseBlocked(change, userId, ownerId);
    putMember(change, chatId, userId, userId === ownerId ? "owner" : "member");
    openSpan(change.store, chatId, userId, 1);
  }
  for (const userId of people) addEvent(change, chatId, ownerId, { type: "member.added", userId });
  tellOfChat(change, chatId, people);
  return chatId;
}

function refuseBlocked(change: Change, userId: string, actorId: string) {
  if (hasBlocked(change.store, userId, actorId)) throw new Failure("forbidden", MESSAGES.cannotAdd);
}
