import type { MemberRole } from "../../src/model/enumerations";
import type { Change } from "../Change";
import { leaveCallsIn } from "../calls/calling";
import { endSharesOf, watchPositionsIn } from "../locations/sharing";
import { freeGroupsOf } from "./communities";
import { viewAtLeaving } from "./conversationView";
import { addEvent } from "./events";
import { currentMemberIds, memberRow } from "./membership";
import { closeSpan } from "./sight";

/** Also for somebody who is removed, by `actorId`. */
export function leaveGroup(change: Change, chatId: string, userId: string, actorId: string) {
  const { store, now } = change;
  const wasOwner = memberRow(store, chatId, userId)?.role === "owner";
  endSharesOf(change, userId, { conversationId: chatId });
  // Told while still in the group, so that all their devices hear of it.
  const seq = addEvent(change, chatId, actorId, { type: "member.left", userId });
  closeSpan(store, chatId, userId, seq);
  watchPositionsIn(change, chatId, () =>
    store.run(
      `update members set left_at = ?, view_when_left = ? where conversation_id = ? and user_id = ?`,
      now,
      viewAtLeaving(store, chatId, userId),
      chatId,
      userId,
    ),
  );
  if (wasOwner) passOn(change, chatId);
  if (currentMemberIds(store, chatId).length === 0) freeGroupsOf(change, chatId);
  leaveCallsIn(change, userId, chatId);
}

export function setRole(
  change: Change,
  chatId: string,
  userId: string,
  actorId: string | null,
  role: MemberRole,
) {
  change.store.run(
    "update members set role = ? where conversation_id = ? and user_id = ?",
    role,
    chatId,
    userId,
  );
  addEvent(change, chatId, actorId, { type: "member.role", userId, role });
}

/** To the admin who has been there longest, else to the member. */
function passOn(change: Change, chatId: string) {
  const heir = change.store.first<{ user_id: string }>(
    `select user_id from members where conversation_id = ? and left_at is null
     order by role = 'admin' desc, joined_at, user_id limit 1`,
    chatId,
  );
  if (heir) setRole(change, chatId, heir.user_id, null, "owner");
}
