/*
 * Gives out a chat's history in pages, with the reactions to the messages on each page. The rows
 * are chosen by the spans in which the person could see the chat, and people who have left may
 * still ask. For them the page is set back to what they last saw: asOf restores the content from
 * before later edits, and reactionsTo leaves out later reactions.
 */
import { PageQuery } from "../../src/model/conversations";
import { LIMITS } from "../../src/model/limits";
import type { MessageView, ReactionView, SealedReactionView } from "../../src/model/views";
import { type MemberRow, onceMemberIn } from "../chats/membership";
import { Sight } from "../chats/sight";
import { signedIn } from "../endpoint";
import { checked } from "../failure";
import type { Store } from "../store";
import { isoTime } from "../times";
import { type MessageRow, messageView } from "./messageRows";

export const historyEndpoints = [
  signedIn("GET /conversations/{id}/messages", null, (change, { userId }, { path, query }) => {
    const { store, settings } = change;
    const asked = checked(PageQuery, query);
    // The asker may want fewer messages than the service's page size, but never gets more.
    const limit = Math.min(asked.limit ?? LIMITS.HISTORY_PAGE_SIZE, settings.pageSize);
    const { member } = onceMemberIn(store, path.id, userId);
    // One message more than the page shows whether others follow. With five messages and a limit
    // of 3, four rows come back, hasMore is true and the three newest are kept, turned to oldest
    // first.
    const newestFirst = messagesSeen(store, member, limit + 1, asked.beforeSeq);
    const messages = newestFirst.slice(0, limit).reverse();
    return { messages, ...reactionsTo(store, messages, member), hasMore: newestFirst.length > limit };
  }),
];

/** The newest messages that this person may see and has not cleared away, newest first. */
export function messagesSeen(
  store: Store,
  member: MemberRow,
  limit: number,
  beforeSeq = Number.MAX_SAFE_INTEGER,
): MessageView[] {
  // cleared_seq itself is left out, while both ends of a span belong to it and an open span has no
  // to_seq. With spans 1 to 5 and 9 onwards, messages 6 to 8 stay hidden.
  const rows = store.all<MessageRow>(
    `select * from messages where conversation_id = ? and seq < ? and seq > ? and exists (
       select 1 from spans where spans.conversation_id = messages.conversation_id and user_id = ?
       and seq >= from_seq and (to_seq is null or seq <= to_seq)
     ) order by seq desc limit ?`,
    member.conversation_id,
    beforeSeq,
    member.cleared_seq,
    member.user_id,
    limit,
  );
  // For somebody still in the chat this is null, and the rows are shown as they now are.
  const end = member.left_at === null ? null : new Sight(store, member.conversation_id, member.user_id).end;
  return rows.map((row) => {
    // If somebody's sight ended at 7 and the edit has number 9, they get the older content. An
    // edit with number 7 or less is shown.
    const wasEditedLater = end !== null && row.edited_seq !== null && row.edited_seq > end;
    return messageView(wasEditedLater ? asOf(store, row, end) : row);
  });
}

/** The message as somebody who left last saw it: what was written since is not theirs to read. */
function asOf(store: Store, row: MessageRow, end: number): MessageRow {
  // A deletion holds for those who left too: the content is gone from the events as well, so there
  // is nothing to restore.
  if (row.deleted_at !== null) return row;
  // The newest event up to the end wins, either an edit or the sending itself. This needs the
  // events to be kept, as without one there would be nothing to take the content from.
  const { event } = store.first<{ event: string }>(
    `select event from events where message_id = ? and seq <= ?
     and event ->> '$.type' in ('message.new', 'message.edited') order by seq desc limit 1`,
    row.id,
    end,
  )!;
  // Only the event of a new message has a message in it; an edit has its content and time at the
  // top level. Both are turned back into the row's form, JSON text and milliseconds, because
  // messageView expects that.
  const { message, content, editedAt } = JSON.parse(event);
  if (message) return { ...row, content: JSON.stringify(message.content), edited_at: null };
  return { ...row, content: JSON.stringify(content), edited_at: Date.parse(editedAt) };
}

function reactionsTo(store: Store, messages: MessageView[], member: MemberRow) {
  type Row = { message_id: string; user_id: string; created_at: number };
  // The ids travel as one JSON array, so the query has the same parameters for any number of
  // messages, and an empty page finds nothing.
  const ids = JSON.stringify(messages.map(({ id }) => id));
  // Reactions are cut off by the time of leaving and not by an event's number.
  const until = member.left_at ?? Number.MAX_SAFE_INTEGER;
  // This ends within the order by, so each query can add the columns that settle equal times.
  const wanted = "message_id in (select value from json_each(?)) and created_at <= ? order by created_at";
  const reactions = store.all<Row & { emoji: string }>(
    `select * from reactions where ${wanted}, user_id, emoji`,
    ids,
    until,
  );
  const sealedReactions = store.all<Row & { id: string; sealed: string }>(
    `select * from sealed_reactions where ${wanted}, id`,
    ids,
    until,
  );
  return {
    reactions: reactions.map((row): ReactionView => ({ ...common(row), emoji: row.emoji })),
    sealedReactions: sealedReactions.map(
      (row): SealedReactionView => ({ ...common(row), id: row.id, sealed: JSON.parse(row.sealed) }),
    ),
  };

  function common(row: Row) {
    return { messageId: row.message_id, userId: row.user_id, createdAt: isoTime(row.created_at) };
  }
}
