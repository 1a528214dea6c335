/*
 * Lets each person open a view-once message one time and tells the sender who did. bindViewOnce
 * ties files to their message, the POST route notes an opening in the opens table, and
 * refuseOpened reads that table whenever a file is asked for. Openings are kept by message and
 * person, not by file or device, so all files bound to a message close together on all of a
 * person's devices.
 */
import { VIEW_ONCE_KEPT_MS } from "../../src/model/content";
import type { ViewOnceOpensResponse } from "../../src/model/media";
import type { Change } from "../Change";
import { addEvent } from "../chats/events";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import { type MessageRow, messageFor } from "../messaging/messageRows";
import { sharingReceipts } from "../people/receipts";
import type { Store } from "../store";
import { isoTime } from "../times";
import type { BlobRow } from "./blobs";

const route = "/conversations/{id}/messages/{messageId}/opened";

export const viewOnceEndpoints = [
  signedIn(`POST ${route}`, null, (change, { userId }, { path }) => {
    const { message } = messageFor(change.store, path.messageId, userId);
    // The sender cannot open their own message. A row in opens would close the files to them as
    // well.
    if (message.kind !== "viewonce" || message.sender_id === userId) {
      throw new Failure("forbidden", MESSAGES.notAllowed);
    }
    // This comes before the age check, so a repeated request succeeds even after the time is over,
    // and adds no second row or event.
    if (hasOpened(change.store, message.id, userId)) return;
    if (isOver(message, change.now)) throw new Failure("not_found", MESSAGES.fileGone);
    // From this row on, refuseOpened turns this person away from the files, so a phone needs the
    // bytes before it posts.
    change.store.put("opens", { message_id: message.id, user_id: userId, opened_at: change.now });

    // The opener's other devices must forget it; the sender learns as much as from read receipts.
    const shownTo = [userId, ...sharingReceipts(change.store, userId, [message.sender_id])];
    const event = { type: "message.opened" as const, messageId: message.id, userId };
    addEvent(change, message.conversation_id, userId, event, { ...message, shownTo });
  }),

  signedIn(`GET ${route}`, null, ({ store }, { userId }, { path }): ViewOnceOpensResponse => {
    const { message } = messageFor(store, path.messageId, userId);
    if (message.sender_id !== userId) throw new Failure("forbidden", MESSAGES.notAllowed);
    // The user id settles the order of openings in the same millisecond, so the list does not
    // change between two requests.
    const opens = store.all<{ user_id: string; opened_at: number }>(
      "select * from opens where message_id = ? order by opened_at, user_id",
      message.id,
    );
    const openers = opens.map((open) => open.user_id);
    // Sharing is looked up now and not as it was at the opening: somebody who has since stopped
    // sharing drops out of the list.
    const telling = sharingReceipts(store, userId, openers);
    return {
      opens: opens
        .filter((open) => telling.has(open.user_id))
        .map((open) => ({ userId: open.user_id, openedAt: isoTime(open.opened_at) })),
    };
  }),
];

/** From now on these files can be opened once. Only the sender's own: nobody may close another's picture. */
export function bindViewOnce(store: Store, { id, sender_id }: MessageRow, blobIds: string[]) {
  // A file that belongs to somebody else, or is already bound to a message, matches no row and is
  // passed over without an error. The first binding therefore stays.
  for (const blobId of blobIds) {
    store.run(
      "update blobs set view_once_id = ? where id = ? and user_id = ? and view_once_id is null",
      id,
      blobId,
      sender_id,
    );
  }
}

/** Phones ask before they open, so that a second device does not show what the first has seen. */
export function refuseOpened({ store, now }: Change, { view_once_id }: BlobRow, userId: string) {
  if (!view_once_id) return;
  // Whoever opened it gets this answer even when the time is over too, because it is checked
  // first.
  if (hasOpened(store, view_once_id, userId)) throw new Failure("forbidden", MESSAGES.alreadyOpened);
  // The row is still there after a deletion, since wipeMessage empties a message and sets
  // deleted_at but does not remove it.
  const message = store.first<MessageRow>("select * from messages where id = ?", view_once_id)!;
  if (message.deleted_at !== null || isOver(message, now)) {
    throw new Failure("not_found", MESSAGES.fileGone);
  }
}

function hasOpened(store: Store, messageId: string, userId: string): boolean {
  return (
    store.first("select 1 from opens where message_id = ? and user_id = ?", messageId, userId) !== undefined
  );
}

/**
 * The limit itself counts as over: if files were kept for 100 ms, a message made at 1000 would be
 * open at 1099 and gone at 1100.
 */
function isOver({ created_at }: MessageRow, now: number): boolean {
  return created_at + VIEW_ONCE_KEPT_MS <= now;
}
