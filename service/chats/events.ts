import { hiddenEvent } from "../../src/model/compat";
import type { ConversationEvent } from "../../src/model/events";
import type { ServerFrame } from "../../src/model/serverFrames";
import type { Change } from "../Change";
import type { Store } from "../store";
import { currentMemberIds } from "./membership";
import { Sight } from "./sight";

type Stamped = "conversationId" | "seq" | "actorId" | "createdAt";
type Unstamped<Event> = Event extends ConversationEvent ? Omit<Event, Stamped> : never;

type NewEvent = Unstamped<ConversationEvent>;

/** The message that an event is about: only who may see the message is told of it. */
export type About = {
  id: string;
  seq: number;
  /** When not even all of those. */
  shownTo?: string[];
};

type EventRow = { seq: number; message_seq: number | null; shown_to: string | null; event: string };

/** Takes the chat's next number. Each must come with an event, or phones wait for it for ever. */
export function nextSeq(change: Change, chatId: string): number {
  const row = change.store.first<{ last_seq: number }>(
    "update conversations set last_seq = last_seq + 1, updated_at = ? where id = ? returning last_seq",
    change.now,
    chatId,
  );
  return row!.last_seq;
}

/** Writes an event down and tells the chat's members. Returns its number. */
export function addEvent(
  change: Change,
  chatId: string,
  actorId: string | null,
  event: NewEvent,
  about?: About,
): number {
  const seq = nextSeq(change, chatId);
  addEventAt(change, chatId, seq, actorId, event, about);
  return seq;
}

/** For a message, which carries the number of its event. */
export function addEventAt(
  change: Change,
  conversationId: string,
  seq: number,
  actorId: string | null,
  event: NewEvent,
  about?: About,
) {
  const stamped = { conversationId, seq, actorId, createdAt: change.time, ...event } as ConversationEvent;
  change.store.put("events", {
    conversation_id: conversationId,
    seq,
    message_id: about?.id,
    message_seq: about?.seq,
    shown_to: about?.shownTo && JSON.stringify(about.shownTo),
    event: JSON.stringify(stamped),
  });
  const members = currentMemberIds(change.store, conversationId);
  const seers = about ? members.filter(seerOf(change.store, conversationId, seq, about)) : members;
  change.toUsers(seers, { type: "event", event: stamped });
  if (seers.length === members.length) return;
  const others = members.filter((userId) => !seers.includes(userId));
  change.toUsers(others, { type: "event", event: hidden(stamped) });
}

/** The next events that somebody missed, as they may see them. */
export function eventsPage(
  store: Store,
  chatId: string,
  userId: string,
  afterSeq: number,
  limit: number,
): ServerFrame {
  const sight = new Sight(store, chatId, userId);
  const rows = store.all<EventRow>(
    `select seq, message_seq, shown_to, event from events
     where conversation_id = ? and seq > ? and seq <= ? order by seq limit ?`,
    chatId,
    afterSeq,
    sight.end ?? Number.MAX_SAFE_INTEGER,
    limit + 1,
  );
  const events = rows.slice(0, limit).map((row): ConversationEvent => {
    const event = JSON.parse(row.event);
    const isShown =
      (row.message_seq === null || sight.sees(row.message_seq)) &&
      (row.shown_to === null || JSON.parse(row.shown_to).includes(userId));
    return isShown ? event : hidden(event);
  });
  return { type: "events", conversationId: chatId, events, hasMore: rows.length > limit };
}

function seerOf(store: Store, chatId: string, seq: number, about: About) {
  return (userId: string) => {
    if (about.shownTo && !about.shownTo.includes(userId)) return false;
    // A new message is seen by all who are here.
    return about.seq === seq || new Sight(store, chatId, userId).sees(about.seq);
  };
}

function hidden(event: ConversationEvent) {
  return hiddenEvent(event) as ConversationEvent;
}
