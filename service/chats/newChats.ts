import { DEFAULT_GROUP_PERMISSIONS, type GroupPermissions } from "../../src/model/conversations";
import type { MemberRole, WhoCan } from "../../src/model/enumerations";
import type { Change } from "../Change";
import type { ChatRow } from "./membership";

type NewChat = Pick<ChatRow, "id" | "kind" | "created_by"> &
  Partial<Pick<ChatRow, "name" | "variant">> & {
    pair?: string;
    permissions?: GroupPermissions;
    post_messages?: WhoCan;
  };

export function addChat(change: Change, chat: NewChat) {
  change.store.put("conversations", {
    ...chat,
    permissions: JSON.stringify(chat.permissions ?? DEFAULT_GROUP_PERMISSIONS),
    post_messages: chat.post_messages ?? "everyone",
    created_at: change.now,
    updated_at: change.now,
  });
}

/** Somebody who comes back keeps their marks and settings, but not their old role. */
export function putMember({ store, now }: Change, chatId: string, userId: string, role: MemberRole) {
  store.run(
    `insert into members (conversation_id, user_id, role, joined_at) values (?, ?, ?, ?)
     on conflict do update set role = excluded.role, joined_at = excluded.joined_at, left_at = null,
     view_when_left = null`,
    chatId,
    userId,
    role,
    now,
  );
}
