import { ClearChatRequest, MuteRequest, OrganizeRequest } from "../../src/model/conversations";
import { isEncryptedContent } from "../../src/model/keys";
import type { Asker, Change } from "../Change";
import { signedIn } from "../endpoint";
import { messagesSeen } from "../messaging/history";
import { pushGoneTo } from "../pushes/messagePushes";
import { conversationView, tellOfChat } from "./conversationView";
import { type MemberRow, onceMemberIn } from "./membership";
import { Sight } from "./sight";

const SHOWN_AT_MOST = 100;

/** How one person keeps a chat, on all of their devices; also one that they left. */
export const ownSettingEndpoints = [
  signedIn("PUT /conversations/{id}/mute", MuteRequest, (change, asker, { path, body }) => {
    onceMemberIn(change.store, path.id, asker.userId);
    return keep(change, asker, path.id, {
      muted_until: body.until === null ? null : Date.parse(body.until),
      notify_level: body.level ?? null,
    });
  }),

  signedIn("PUT /conversations/{id}/organize", OrganizeRequest, (change, asker, { path, body }) => {
    const { member } = onceMemberIn(change.store, path.id, asker.userId);
    const since = (isSet: boolean, at: number | null) => (isSet ? (at ?? change.now) : null);
    const changed: Partial<MemberRow> = {};
    if (body.pinned !== undefined) changed.pinned_at = since(body.pinned, member.pinned_at);
    if (body.archived !== undefined) changed.archived_at = since(body.archived, member.archived_at);
    if (body.favorite !== undefined) changed.favorite_at = since(body.favorite, member.favorite_at);
    if (body.unread !== undefined) changed.marked_unread = Number(body.unread);
    if (body.pinned) changed.archived_at = null;
    if (body.archived) changed.pinned_at = null;
    return keep(change, asker, path.id, changed);
  }),

  signedIn("PUT /conversations/{id}/clear", ClearChatRequest, (change, asker, { path, body }) => {
    const { chat, member } = onceMemberIn(change.store, path.id, asker.userId);
    const end = new Sight(change.store, chat.id, asker.userId).end ?? chat.last_seq;
    const upTo = Math.min(body.upToSeq, end);
    takeBackPushes(change, member, upTo);
    return keep(change, asker, path.id, {
      cleared_seq: Math.max(member.cleared_seq, upTo),
      removed_seq: body.remove ? Math.max(member.removed_seq, upTo) : member.removed_seq,
    });
  }),
];

/** Only the newest unread ones can still stand on a lock screen. */
function takeBackPushes(change: Change, member: MemberRow, upTo: number) {
  for (const message of messagesSeen(change.store, member, SHOWN_AT_MOST, upTo + 1)) {
    const isShown = message.seq > member.read_seq && message.senderId !== member.user_id;
    if (isShown && isEncryptedContent(message.content)) pushGoneTo(change, member.user_id, message.id);
  }
}

function keep(change: Change, { userId }: Asker, chatId: string, changed: Partial<MemberRow>) {
  for (const [column, value] of Object.entries(changed)) {
    change.store.run(
      `update members set ${column} = ? where conversation_id = ? and user_id = ?`,
      value,
      chatId,
      userId,
    );
  }
  tellOfChat(change, chatId, [userId]);
  return conversationView(change.store, chatId, userId);
}
