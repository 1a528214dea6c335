import { allows, type GroupPermission, GroupPermissions, isGroupAdmin } from "../../src/model/conversations";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { type ChatRow, type MemberRow, type Membership, memberIn } from "./membership";

/** In a direct chat both may do everything. */
export function requireRight(right: GroupPermission, chat: ChatRow, member: MemberRow) {
  if (chat.kind === "direct" || allows(permissionsOf(chat)[right], member.role)) return;
  throw new Failure("forbidden", MESSAGES.adminsOnly);
}

/** In channels, only admins are heard. */
export function requirePosting({ chat, member }: Pick<Membership, "chat" | "member">) {
  if (!allows(chat.post_messages, member.role)) throw new Failure("forbidden", MESSAGES.adminsPost);
}

export function permissionsOf(chat: ChatRow): GroupPermissions {
  return GroupPermissions.parse(JSON.parse(chat.permissions));
}

/** A group, for somebody who is in it. */
export function groupFor(store: Store, chatId: string, userId: string): Membership {
  const membership = memberIn(store, chatId, userId);
  if (membership.chat.kind !== "group") throw notFound();
  return membership;
}

export function adminOf(store: Store, chatId: string, userId: string): Membership {
  const membership = groupFor(store, chatId, userId);
  if (!isGroupAdmin(membership.member.role)) throw new Failure("forbidden", MESSAGES.adminsOnly);
  return membership;
}
