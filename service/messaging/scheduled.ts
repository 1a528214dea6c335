/*
 * Keeps messages that are to be sent later and sends them when they are due. The endpoints let the
 * owner add, list, change, cancel or send them at once, while scheduledSending picks up the due
 * rows. Both ways of sending end in send, which deletes the row on success or marks it as failed
 * with the reason. A failed row is left alone by scheduledSending until a new time clears the
 * mark.
 */
import { LIMITS } from "../../src/model/limits";
import {
  RescheduleRequest,
  type ScheduledMessageView,
  type ScheduledResponse,
  ScheduleMessageRequest,
} from "../../src/model/scheduled";
import type { Change } from "../Change";
import { memberIn } from "../chats/membership";
import type { DueWork } from "../dueWork";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { isoTime } from "../times";
import { checkPosting, sendMessage } from "./sending";

/**
 * A row as stored: content and mentions are JSON text, and times are milliseconds. failed_at and
 * failure are set together and cleared together.
 */
type ScheduledRow = {
  id: string;
  conversation_id: string;
  user_id: string;
  kind: ScheduledMessageView["kind"];
  content: string;
  mentions: string;
  reply_to_id: string | null;
  send_at: number;
  created_at: number;
  failed_at: number | null;
  failure: string | null;
};

export const scheduledEndpoints = [
  signedIn(
    "POST /conversations/{id}/scheduled",
    ScheduleMessageRequest,
    (change, { userId }, { path, body }) => {
      const { store, now } = change;
      // The id will be the message's id later, so it must be free in both tables. ?1 stands twice
      // for the one argument.
      const isTaken = store.first(
        "select 1 from messages where id = ?1 union all select 1 from scheduled where id = ?1",
        body.id,
      );
      if (isTaken) throw new Failure("conflict", MESSAGES.notAllowed);
      // Failed rows count towards the limit too, until they are sent or cancelled.
      const { count } = store.first<{ count: number }>(
        "select count(*) as count from scheduled where user_id = ?",
        userId,
      )!;
      if (count >= LIMITS.MAX_SCHEDULED_PER_USER) throw new Failure("conflict", MESSAGES.scheduledLimit);
      // Checked here so that a refusal comes right away. sendMessage checks again at sending time,
      // since rights and blocks may change in between.
      checkPosting(store, memberIn(store, path.id, userId), body.content);
      const row: ScheduledRow = {
        id: body.id,
        conversation_id: path.id,
        user_id: userId,
        kind: body.kind,
        content: JSON.stringify(body.content),
        mentions: JSON.stringify(body.mentions ?? []),
        reply_to_id: body.replyToId ?? null,
        send_at: sendingTime(change, body.sendAt),
        created_at: now,
        failed_at: null,
        failure: null,
      };
      store.put("scheduled", row);
      return scheduledView(row);
    },
  ),

  signedIn("GET /scheduled", null, ({ store }, { userId }): ScheduledResponse => {
    const rows = store.all<ScheduledRow>(
      "select * from scheduled where user_id = ? order by send_at, id",
      userId,
    );
    return { scheduled: rows.map(scheduledView) };
  }),

  signedIn("PATCH /scheduled/{id}", RescheduleRequest, (change, { userId }, { path, body }) => {
    const { store } = change;
    const row = ownScheduled(store, path.id, userId);
    // Content and mentions are replaced together: new content without mentions empties the old
    // ones, and mentions without content are ignored.
    if (body.content) {
      checkPosting(store, memberIn(store, row.conversation_id, userId), body.content);
      row.content = JSON.stringify(body.content);
      row.mentions = JSON.stringify(body.mentions ?? []);
    }
    // Clearing the failure puts the row back among those scheduledSending looks for. New content
    // alone leaves a failed row failed.
    if (body.sendAt) {
      row.send_at = sendingTime(change, body.sendAt);
      row.failed_at = null;
      row.failure = null;
    }
    store.put("scheduled", row);
    return scheduledView(row);
  }),

  signedIn("DELETE /scheduled/{id}", null, ({ store }, { userId }, { path }) => {
    // Looked up by owner first, so another person's id ends in not found and deletes nothing.
    const { id } = ownScheduled(store, path.id, userId);
    store.run("delete from scheduled where id = ?", id);
  }),

  signedIn("POST /scheduled/{id}/send", null, (change, { userId }, { path }) => ({
    result: send(change, ownScheduled(change.store, path.id, userId)),
  })),
];

export const scheduledSending: DueWork = {
  // min over no rows still gives one row, with null in it. So the result is there even when
  // nothing is waiting, and at is then null.
  nextAt: (store) =>
    store.first<{ at: number | null }>("select min(send_at) as at from scheduled where failed_at is null")!
      .at,
  run(change) {
    const due = change.store.all<ScheduledRow>(
      "select * from scheduled where send_at <= ? and failed_at is null order by send_at, id",
      change.now,
    );
    // A refused row is marked by send and the loop goes on to the next; any other error ends the
    // run.
    for (const row of due) send(change, row);
  },
};

/** Its id becomes the message's, since its content is sealed for that. What may not be sent any more stays. */
function send(change: Change, row: ScheduledRow): "sent" | "failed" {
  try {
    sendMessage(change, row.user_id, {
      id: row.id,
      conversationId: row.conversation_id,
      kind: row.kind,
      content: JSON.parse(row.content),
      mentions: JSON.parse(row.mentions),
      replyToId: row.reply_to_id,
    });
  } catch (error) {
    // Only a Failure means that the message was refused. Anything else is passed on, and the row
    // is not marked, so it still counts as due.
    if (!(error instanceof Failure)) throw error;
    change.store.put("scheduled", { ...row, failed_at: change.now, failure: error.message });
    return "failed";
  }
  // Reached only after sendMessage has returned. If a message with this id was already there from
  // the same sender and chat, sendMessage returns that one, and the row goes away all the same.
  change.store.run("delete from scheduled where id = ?", row.id);
  return "sent";
}

/**
 * Turns the wanted time into milliseconds and holds it between the nearest and the farthest one
 * allowed, both counted from the change's now. A time exactly on either bound is accepted.
 */
function sendingTime({ now }: Change, sendAt: string): number {
  const at = Date.parse(sendAt);
  if (at < now + LIMITS.MIN_SCHEDULE_AHEAD_SECONDS * 1000) {
    throw new Failure("bad_request", MESSAGES.timeTooNear);
  }
  if (at > now + LIMITS.MAX_SCHEDULE_AHEAD_DAYS * 24 * 60 * 60 * 1000) {
    throw new Failure("bad_request", MESSAGES.timeTooFar);
  }
  return at;
}

/**
 * Another person's row gives the same answer as one that doesn't exist, so ids can't be probed.
 */
function ownScheduled(store: Store, id: string, userId: string): ScheduledRow {
  const row = store.first<ScheduledRow>("select * from scheduled where id = ? and user_id = ?", id, userId);
  if (!row) throw notFound();
  return row;
}

/**
 * What the owner gets to see. Mentions are stored but not part of it.
 */
function scheduledView(row: ScheduledRow): ScheduledMessageView {
  return {
    id: row.id,
    conversationId: row.conversation_id,
    kind: row.kind,
    content: JSON.parse(row.content),
    replyToId: row.reply_to_id,
    sendAt: isoTime(row.send_at),
    createdAt: isoTime(row.created_at),
    failedAt: isoTime(row.failed_at),
    failure: row.failure,
  };
}
