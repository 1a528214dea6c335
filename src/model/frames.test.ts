/*
 * Runs a good sample and spoiled copies of it through each type of client frame, server frame and
 * conversation event. Shared fixtures supply the nested objects, and the sample tables combine
 * them with the members of one type. A single parametrised test then walks all three tables
 * against their schemas. Two further tests cover what parsing changes: defaults, unknown members
 * and unknown error codes.
 */
import { expect, test } from "vitest";
import { ClientFrame } from "./clientFrames";
import { ConversationEvent } from "./events";
import { ServerFrame } from "./serverFrames";

/**
 * Most fixtures reuse this one id for users, chats and messages alike, which works because the
 * schemas here judge the form of an id and not what it refers to.
 */
const id = "0198c0de-0000-7000-8000-000000000001";
const other = "0198c0de-0000-7000-8000-000000000002";
const at = "2026-03-01T10:00:00.000Z";

/**
 * Sent bare in keys.share, while the other kinds of share add to it. The server's keys frame needs
 * an id on top, and the bare envelope is its failing sample.
 */
const shareEnvelope = { v: 1, su: id, sd: id, to: other, e: "AA", n: "AA", c: "AA", sg: "AA" };
const callKeyShare = { ...shareEnvelope, keyId: "callkey1", epoch: 1, by: id };
const itemKey = { ...shareEnvelope, sk: "itemkey1" };
const sealedItem = { e2ee: 1, sk: "itemkey1", dv: id, n: "AA", c: "AA", sg: "AA" };
/**
 * One-letter texts are enough to pass. The upper bound is tried in reaction.sealed.set, where c
 * with 1025 letters is refused.
 */
const sealedReaction = { e2ee: 1, sk: "k", it: 0, dv: "d", n: "n", c: "c", sg: "s" };
const user = {
  id,
  username: "ana",
  displayName: "Ana",
  avatarBlobId: null,
  locationSharing: false,
  createdAt: at,
};
/**
 * Nullable members are written out as null, because a missing one can be a fault, as replyToId
 * shows in message.new. expiresAt is left out so that the snapshot test can see it filled in.
 */
const message = {
  id,
  conversationId: id,
  senderId: id,
  seq: 1,
  kind: "text",
  content: { type: "text", text: "Hi", fromTheFuture: [1] },
  replyToId: null,
  clientTs: null,
  createdAt: at,
  editedAt: null,
  deletedAt: null,
};
/**
 * Lacks pins, plans, expireSeconds and other members that have defaults; the snapshot test checks
 * what parsing puts in their place.
 */
const conversation = {
  id,
  kind: "direct",
  name: null,
  avatarBlobId: null,
  createdBy: null,
  createdAt: at,
  updatedAt: at,
  lastSeq: 1,
  lastMessageAt: null,
  members: [{ userId: id, role: "member", joinedAt: at, leftAt: null, deliveredSeq: 1, readSeq: null }],
  mutedUntil: null,
  lastMessage: message,
};
const location = {
  userId: id,
  lat: 1,
  lng: 2,
  accuracyM: null,
  heading: null,
  speedMps: null,
  recordedAt: at,
  receivedAt: at,
};
const moment = {
  id,
  userId: id,
  blobId: null,
  thumbBlobId: null,
  width: null,
  height: null,
  caption: null,
  createdAt: at,
  expiresAt: at,
  viewed: false,
  viewCount: null,
};
/**
 * rungAt is keyed by user id, so the key "ana" makes call.state fail. The sample passes without
 * e2ee, which is therefore optional.
 */
const call = {
  conversationId: id,
  callId: id,
  kind: "voice",
  state: "ringing",
  startedBy: id,
  startedAt: at,
  answeredAt: null,
  participants: [id],
  ringing: [other],
  rungAt: { [other]: at },
};
const me = { ...user, isAdmin: false, pushPreviews: true, sendReadReceipts: true };
/**
 * calls, blockedUserIds, moments, liveShares and presence are missing here, and parsing has to
 * supply an empty list for each.
 */
const snapshot = { me, users: [user], conversations: [conversation], locations: [location], serverTime: at };
/**
 * The form that plan.save takes; the plan.saved event gets the same object with stored added. An
 * end without a start passes.
 */
const plan = {
  id,
  conversationId: id,
  title: "Trip",
  emoji: null,
  cover: null,
  startsOn: null,
  endsOn: "2026-03-02",
  currency: "EUR",
};
/**
 * The one part carries the whole amount, 900 of 900. An empty title is accepted.
 */
const expense = {
  id,
  planId: id,
  kind: "expense",
  title: "",
  amountMinor: 900,
  paidBy: id,
  splitMode: "equal",
  parts: [{ userId: id, amountMinor: 900 }],
  category: null,
  spentOn: "2026-03-01",
  receiptBlobId: null,
};
/**
 * The position may be a fraction. Saving adds done to this object, while the event adds stored,
 * doneBy and doneAt.
 */
const item = { id, planId: id, text: "Tent", assigneeId: null, position: 1.5 };
/**
 * What a saved plan, expense or checklist item carries beyond the form a device sends. The events
 * refuse an expense or item without it.
 */
const stored = { conversationId: id, createdBy: null, createdAt: at, updatedAt: at };
/**
 * Both coordinates lie exactly on the edge of their range and have to pass; location.update then
 * tries 90.0001, just beyond it.
 */
const position = { lat: 90, lng: -180, recordedAt: at };

/** For each type a frame that must pass, and members that must each make it fail. */
type Samples = Record<string, [passes: object, ...fail: object[]]>;

/**
 * A failing entry is laid over the passing one, so it names just the member that goes wrong. Where
 * an array is filled with copies, such as 43 attachment ids or 51 mentions, the elements are well
 * formed and the length is the fault.
 */
const clientFrames: Samples = {
  hello: [{ appVersion: "1.7.0", cursors: [{ conversationId: id, seq: 0 }] }, { confirmsRings: false }],
  "events.fetch": [{ conversationId: id, afterSeq: 0 }, { limit: 0 }, { limit: 201 }],
  "message.send": [
    { id, conversationId: id, kind: "text", content: {}, clientTs: at },
    { clientTs: undefined },
    { content: [] },
    { attachmentIds: Array(43).fill(id) },
    { mentions: Array(51).fill(id) },
  ],
  "message.edit": [{ messageId: id, content: { e2ee: 1 } }, { content: null }],
  "message.delete": [{ messageId: id }, { messageId: "1" }],
  "reaction.set": [{ messageId: id, emoji: "👍" }, { emoji: "" }, { emoji: "x".repeat(33) }],
  "reaction.unset": [{ messageId: id, emoji: "👍" }, { ref: "r".repeat(65) }],
  "reaction.sealed.set": [
    { messageId: id, reactionId: id, sealed: sealedReaction },
    { sealed: { ...sealedReaction, c: "c".repeat(1025) } },
    { sealed: { ...sealedReaction, e2ee: 2 } },
  ],
  "reaction.sealed.unset": [
    { messageId: id, reactionIds: [id] },
    { reactionIds: [] },
    { reactionIds: Array(21).fill(id) },
  ],
  "reactions.sealable": [{ conversationId: id }, { conversationId: null }],
  "message.pin": [{ messageId: id, pinned: false }, { pinned: undefined }],
  "plan.save": [plan, { currency: "eur" }],
  "plan.delete": [{ planId: id }, { planId: undefined }],
  "expense.save": [expense, { parts: [] }],
  "expense.delete": [{ expenseId: id }, { expenseId: undefined }],
  "checklist.save": [{ ...item, done: false }, { done: undefined }],
  "checklist.delete": [{ itemId: id }, { itemId: undefined }],
  ack: [{ conversationId: id, seq: 1 }, { seq: -1 }],
  read: [{ conversationId: id, seq: 1 }, { seq: 1.5 }],
  typing: [{ conversationId: id, isTyping: true }, { isTyping: "yes" }],
  presence: [{ state: "active" }, { state: "away" }],
  "location.update": [position, { lat: 90.0001 }],
  "call.start": [{ conversationId: id, kind: "video" }, { kind: "fax" }],
  "call.join": [{ conversationId: id }, { conversationId: undefined }],
  "call.leave": [{ conversationId: id }, { conversationId: undefined }],
  "call.reject": [{ conversationId: id }, { conversationId: undefined }],
  "call.end": [{ conversationId: id }, { conversationId: undefined }],
  "call.rang": [{ callId: id }, { ringId: null }],
  "call.ring": [{ conversationId: id, userIds: [id] }, { userIds: [] }],
  "call.key": [{ callId: id, shares: [] }, { shares: Array(101).fill(callKeyShare) }],
  ping: [{}, { t: "now" }],
  "keys.share": [{ shares: [shareEnvelope] }, { shares: [] }],
  "keys.ack": [{ ids: [id] }, { ids: Array(501).fill(id) }],
  "keys.request": [
    { requests: [{ conversationId: id, senderDeviceId: id, keyId: "k" }] },
    { requests: [{ conversationId: id, senderDeviceId: id, keyId: "" }] },
  ],
};

/**
 * The function eventHead can be called here although it stands at the end, since function
 * declarations are hoisted. The constants it reads, id and at, must already be set at this point.
 * sync.done has no members of its own and so no failing sample.
 */
const serverFrames: Samples = {
  snapshot: [snapshot, { serverTime: undefined }],
  events: [{ conversationId: id, events: [], hasMore: false, resync: false }, { events: [{ type: "new" }] }],
  "sync.done": [{}],
  event: [{ event: { ...eventHead(), type: "message.new", message } }, { event: undefined }],
  ok: [{ ref: "q1" }, { ref: undefined }],
  error: [{ code: "conflict", message: "No" }, { message: undefined }],
  keys: [{ shares: [{ ...shareEnvelope, id }] }, { shares: [shareEnvelope] }],
  "keys.requested": [
    { requests: [{ id, conversationId: id, fromUserId: id, fromDeviceId: id, keyId: "k" }] },
    { requests: [{}] },
  ],
  receipt: [{ conversationId: id, userId: id, deliveredSeq: 1, readSeq: null }, { readSeq: undefined }],
  typing: [{ conversationId: id, userId: id, isTyping: false }, { userId: undefined }],
  location: [location, { heading: undefined }],
  "location.hidden": [{ userId: id }, { userId: undefined }],
  "live.share": [
    { userId: id, conversationId: id, startedAt: at, expiresAt: null },
    { expiresAt: undefined },
    { sealed: { keyId: "itemkey1", key: null, position: null } },
  ],
  "live.unshare": [{ userId: id, conversationId: id }, { userId: undefined }],
  "location.sealed": [
    { userId: id, conversationId: id, item: sealedItem, receivedAt: at },
    { item: { ...sealedItem, e2ee: 2 } },
  ],
  "live.key": [{ userId: id, conversationId: id, key: itemKey }, { key: null }],
  "live.keys.wanted": [{ conversationId: id }, { conversationId: undefined }],
  "user.updated": [{ user }, { user: { ...user, avatarBlobId: undefined } }],
  presence: [{ presence: [{ userId: id, online: true, lastSeenAt: null }] }, { presence: undefined }],
  blocks: [{ userIds: [] }, { userIds: undefined }],
  "conversation.updated": [{ conversation }, { conversation: { ...conversation, lastMessage: undefined } }],
  "moment.posted": [{ moment }, { moment: { ...moment, caption: undefined } }],
  "moment.removed": [{ momentId: id, userId: id }, { userId: undefined }],
  "moment.viewed": [{ momentId: id, viewerId: id, viewedAt: at }, { viewedAt: "2026-03-01 10:00" }],
  "moment.reacted": [{ momentId: id, userId: id, emoji: null, reactionCount: 0 }, { reactionCount: -1 }],
  "moment.key": [{ momentId: id, userId: id, key: itemKey }, { key: undefined }],
  "moment.keys.wanted": [{ momentId: id }, { momentId: undefined }],
  "call.state": [call, { e2ee: { on: true, waitingFor: Array(101).fill(id) } }, { rungAt: { ana: at } }],
  // The bound on the shares of one frame holds only for what devices send.
  "call.key": [{ conversationId: id, callId: id, shares: Array(150).fill(callKeyShare) }, { callId: "" }],
  pong: [{ serverTime: at }, { serverTime: 1 }],
};

/**
 * Holds just what is particular to a type; the test adds the common head. Missing actorId and seq
 * are tried on one type each, as the helper event builds all types with the same head. An emoji of
 * 40 letters passes here, though reaction.set refuses 33. history: false fails because that flag
 * is either true or absent.
 */
const events: Samples = {
  "message.new": [{ message }, { actorId: undefined }, { message: { ...message, replyToId: undefined } }],
  "message.edited": [{ messageId: id, content: {}, editedAt: at }, { editedAt: null }],
  "message.deleted": [{ messageId: id, deletedAt: at }, { deletedAt: null }],
  "reaction.added": [{ messageId: id, userId: id, emoji: "x".repeat(40) }, { emoji: undefined }],
  "reaction.removed": [{ messageId: id, userId: id, emoji: "·" }, { userId: undefined }],
  "reaction.sealed.added": [
    { messageId: id, userId: id, reactionId: id, sealed: sealedReaction, answer: false },
    { answer: undefined },
  ],
  "reaction.sealed.removed": [{ messageId: id, userId: id, reactionId: id }, { reactionId: undefined }],
  "member.added": [{ userId: id }, { via: "invite" }, { history: false }],
  "member.left": [{ userId: id }, { seq: undefined }],
  "conversation.renamed": [{ name: "Us" }, { name: null }],
  "conversation.expiry": [{ expireSeconds: null }, { expireSeconds: 45 }, { expireSeconds: undefined }],
  "message.pinned": [{ messageId: id }, { messageId: undefined }],
  "message.unpinned": [{ messageId: id }, { messageId: undefined }],
  "plan.saved": [{ plan: { ...plan, ...stored }, created: true }, { created: undefined }],
  "plan.deleted": [{ planId: id }, { planId: undefined }],
  "expense.saved": [{ expense: { ...expense, ...stored }, created: false }, { expense }],
  "expense.deleted": [{ expenseId: id, planId: id }, { planId: undefined }],
  "checklist.saved": [{ item: { ...item, ...stored, doneBy: null, doneAt: null } }, { item }],
  "checklist.deleted": [{ itemId: id, planId: id }, { planId: undefined }],
  "member.role": [{ userId: id, role: "owner" }, { role: "boss" }],
  "conversation.permission": [{ permission: "editInfo", value: "admins" }, { permission: "post" }],
  "conversation.posting": [{ who: "everyone" }, { who: "nobody" }],
  "message.opened": [{ messageId: id, userId: id }, { userId: undefined }],
};

// The last value of a row is put into each of its frames. Events share a head, while the two kinds
// of frame have nothing in common but their type.
test.each([
  ["client frame", ClientFrame, clientFrames, {}],
  ["server frame", ServerFrame, serverFrames, {}],
  ["event", ConversationEvent, events, eventHead()],
])("every %s passes as documented and is refused with one wrong member", (_name, schema, samples, head) => {
  // toEqual compares in order, so the samples have to be listed as the schema lists its options. A
  // type added to a schema without a sample fails here instead of going untested.
  expect(Object.keys(samples)).toEqual(schema.options.map((option) => option.shape.type.value));
  for (const [type, [members, ...wrong]] of Object.entries(samples)) {
    const frame = { ...head, type, ...members };
    // Comparing the error itself, and not success, makes a failing run print what the schema
    // objected to, with the type as its label.
    expect(schema.safeParse(frame).error, type).toBeUndefined();
    // One member is spoiled at a time over a frame that has just passed, so a refusal can come
    // from that member alone.
    for (const member of wrong) {
      // An undefined value overwrites the good one and acts as a missing member. JSON.stringify
      // drops such a value, so the label of that failure ends in {}.
      expect(schema.safeParse({ ...frame, ...member }).success, `${type} ${JSON.stringify(member)}`).toBe(
        false,
      );
    }
  }
  // The head is complete, which for events leaves the unknown type as the only fault.
  expect(schema.safeParse({ ...head, type: "noop" }).success).toBe(false);
});

test("a snapshot of the least members gets its defaults and keeps contents whole", () => {
  const frame = ServerFrame.parse({ type: "snapshot", ...snapshot, unknown: 1 });
  // toMatchObject ignores further members but compares arrays in full, so these lists have to be
  // empty and not merely present.
  expect(frame).toMatchObject({ calls: [], blockedUserIds: [], moments: [], liveShares: [], presence: [] });
  expect(frame).not.toHaveProperty("unknown");
  // The frame drops members it does not know, but the content must not: fromTheFuture has to come
  // through, or a device would lose what a newer one wrote.
  expect(frame).toHaveProperty("conversations.0.lastMessage.content", message.content);
  expect(frame).toHaveProperty("conversations.0.lastMessage.expiresAt", null);
  expect(frame).toMatchObject({
    conversations: [
      {
        pins: [],
        plans: [],
        expireSeconds: null,
        pinnedAt: null,
        archivedAt: null,
        markedUnread: false,
        favoriteAt: null,
        e2eeSince: null,
      },
    ],
  });
});

test("an error with a code of a newer service still ends its request", () => {
  // "quota_exceeded" is not in ErrorCode. Only the code is replaced; ref has to survive, since it
  // names the request that the error answers.
  const frame = { type: "error", ref: "q7", code: "quota_exceeded", message: "Full" };
  expect(ServerFrame.parse(frame)).toEqual({ ...frame, code: "internal" });
});

/**
 * The members that the helper event demands of all types. actorId is null and not left out,
 * because the schema allows null but not a missing value.
 */
function eventHead() {
  return { conversationId: id, seq: 1, actorId: null, createdAt: at };
}
