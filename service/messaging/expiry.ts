/*
 * Empties messages whose time is up: nextAt gives the earliest expiry still ahead or overdue, and
 * run wipes all that are due. Wiping sets deleted_at, which takes a message out of both queries.
 */
import type { DueWork } from "../dueWork";
import { wipeMessage } from "./changing";
import type { MessageRow } from "./messageRows";

/** Phones let their messages disappear by themselves; here the contents go. */
export const messageExpiry: DueWork = {
  // min gives one row even when nothing matches, with null in it, so the row can be counted on.
  nextAt: (store) =>
    store.first<{ at: number | null }>(
      "select min(expires_at) as at from messages where expires_at is not null and deleted_at is null",
    )!.at,
  run(change) {
    const due = change.store.all<MessageRow>(
      "select * from messages where expires_at <= ? and deleted_at is null",
      change.now,
    );
    for (const message of due) wipeMessage(change, message);
  },
};
