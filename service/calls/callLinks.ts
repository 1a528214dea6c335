/*
 * Lets signed-in people make, list, change, delete and enter call links, which are rows in
 * call_links that run out IDLE_MS after used_at. Apart from creation, lookups by id go through
 * linkRow, which answers not_found for an expired row; what is reserved for the maker goes through
 * ownLink on top. With approval on, a guest who asks for a token knocks at the doors held in
 * memory and has to ask again until the maker has decided. The link's id also names its media
 * room.
 */
import {
  AdmitToCallLinkRequest,
  type CallLinksResponse,
  type CallLinkTokenResponse,
  type CallLinkView,
  type CallLinkWaitingListResponse,
  type CallLinkWaitingResponse,
  CreateCallLinkRequest,
  UpdateCallLinkRequest,
} from "../../src/model/calls";
import { LIMITS } from "../../src/model/limits";
import { publicUser } from "../accounts/users";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import { pushLinkGuest } from "../pushes/callPushes";
import type { Store } from "../store";
import { isoTime } from "../times";
import { roomEntry } from "./roomEntry";

/**
 * approval is stored as 0 or 1, and the times are milliseconds, so they can be compared with now
 * directly.
 */
type LinkRow = {
  id: string;
  user_id: string;
  name: string | null;
  approval: number;
  created_at: number;
  /** When its last call was entered. */
  used_at: number;
};

const IDLE_MS = LIMITS.CALL_LINK_IDLE_DAYS * 24 * 60 * 60 * 1000;

export const callLinkEndpoints = [
  signedIn("POST /call-links", CreateCallLinkRequest, (change, { userId }, { body }) => {
    const { store, now } = change;
    const known = store.first<LinkRow>("select * from call_links where id = ?", body.id);
    // The id comes with the request, so a repeated creation finds its own row and gets it back
    // unchanged. An id that belongs to somebody else is a conflict.
    if (known) {
      if (known.user_id !== userId) throw new Failure("conflict", MESSAGES.notAllowed);
      return viewOf(change, known, userId);
    }
    // Expired links don't count, because linksOf leaves them out.
    if (linksOf(store, userId, now).length >= LIMITS.MAX_CALL_LINKS) {
      throw new Failure("conflict", MESSAGES.callLinkLimit);
    }
    // used_at starts at the creation time, so a link that nobody enters still lasts for IDLE_MS.
    const row = { ...body, user_id: userId, approval: 0, created_at: now, used_at: now };
    store.put("call_links", row);
    return viewOf(change, row, userId);
  }),

  signedIn("GET /call-links", null, (change, { userId }): CallLinksResponse => {
    const links = linksOf(change.store, userId, change.now);
    return { links: links.map((link) => viewOf(change, link, userId)) };
  }),

  signedIn("GET /call-links/{id}", null, (change, { userId }, { path }) =>
    viewOf(change, linkRow(change, path.id), userId),
  ),

  signedIn("PATCH /call-links/{id}", UpdateCallLinkRequest, (change, { userId }, { path, body }) => {
    const link = ownLink(change, path.id, userId);
    // A default applies only to undefined: a field left out keeps its stored value, while a name
    // of null is taken over as null.
    const { name = link.name, approval = link.approval === 1 } = body;
    const changed = { ...link, name, approval: approval ? 1 : 0 };
    change.store.run(
      "update call_links set name = ?, approval = ? where id = ?",
      name,
      changed.approval,
      link.id,
    );
    return viewOf(change, changed, userId);
  }),

  signedIn("DELETE /call-links/{id}", null, (change, { userId }, { path }) => {
    const { id } = ownLink(change, path.id, userId);
    change.store.run("delete from call_links where id = ?", id);
    // Without this, guests and decisions would stay in memory under an id that is gone.
    change.calls.doors.close(id);
    change.afterwards(() => change.calls.rooms?.end(id));
  }),

  signedIn(
    "POST /call-links/{id}/token",
    null,
    (change, { userId }, { path, headers }): CallLinkTokenResponse | CallLinkWaitingResponse => {
      const { store, now, calls } = change;
      const link = linkRow(change, path.id);
      // The maker doesn't knock. A guest has to repeat the request in less than ten seconds, or
      // the next knock counts as new and the maker gets another push.
      if (link.approval && link.user_id !== userId) {
        const answer = calls.doors.knock(link.id, userId, now, inCall(change, link.id) > 0);
        if (answer === "refused") throw new Failure("forbidden", MESSAGES.turnedAway);
        if (answer === "new") pushLinkGuest(change, link.user_id, link.id, userId);
        if (answer !== "admitted") return { waiting: true };
      }
      // Only getting in moves the expiry; knocking or looking at the link doesn't.
      store.run("update call_links set used_at = ? where id = ?", now, link.id);
      return roomEntry(change, link.id, userId, headers);
    },
  ),

  signedIn(
    "GET /call-links/{id}/waiting",
    null,
    (change, { userId }, { path }): CallLinkWaitingListResponse => {
      const { id } = ownLink(change, path.id, userId);
      // This userId is the guest's and hides the maker's from outside.
      const people = change.calls.doors.waitingAt(id, change.now).map(({ userId, since }) => {
        return { userId, name: publicUser(change.store, userId).displayName, since: isoTime(since) };
      });
      return { people };
    },
  ),

  signedIn("POST /call-links/{id}/admit", AdmitToCallLinkRequest, (change, { userId }, { path, body }) => {
    const { id } = ownLink(change, path.id, userId);
    // A guest the doors don't know is ignored; a known one learns of the decision with the next
    // knock.
    change.calls.doors.decide(id, body.userId, body.admit);
  }),
];

/**
 * Newest first, with the id deciding between links made in the same millisecond.
 */
function linksOf(store: Store, userId: string, now: number): LinkRow[] {
  return store.all<LinkRow>(
    "select * from call_links where user_id = ? and used_at > ? order by created_at desc, id",
    userId,
    now - IDLE_MS,
  );
}

function linkRow({ store, now }: Change, id: string): LinkRow {
  const link = store.first<LinkRow>(
    "select * from call_links where id = ? and used_at > ?",
    id,
    now - IDLE_MS,
  );
  if (!link) throw new Failure("not_found", MESSAGES.callLinkGone);
  return link;
}

function ownLink(change: Change, id: string, userId: string): LinkRow {
  const link = linkRow(change, id);
  if (link.user_id !== userId) throw new Failure("forbidden", MESSAGES.notAllowed);
  return link;
}

function viewOf(change: Change, link: LinkRow, userId: string): CallLinkView {
  return {
    id: link.id,
    name: link.name,
    mine: link.user_id === userId,
    createdAt: isoTime(link.created_at),
    expiresAt: isoTime(link.used_at + IDLE_MS),
    inCall: inCall(change, link.id),
    approval: link.approval === 1,
  };
}

/** A room that stands elsewhere doesn't tell. */
function inCall({ calls }: Change, id: string): number {
  // Not knowing counts as 0, so the doors take the call as not on, and an admitted guest stays
  // admitted only by asking again within ten seconds.
  return calls.rooms?.peopleIn(id)?.length ?? 0;
}
