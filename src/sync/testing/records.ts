import { uuidv7 } from "../../model/ids";
import type { PlanView } from "../../model/plans";
import type { ConversationView, MemberView, MessageView, Snapshot } from "../../model/views";

// What the service sends, with everything filled in that a test doesn't care about.

export const NOON = Date.UTC(2026, 0, 1, 12);

export function isoAt(minutes: number): string {
  return new Date(NOON + minutes * 60_000).toISOString();
}

export function messageView(message: Partial<MessageView> & { conversationId: string }): MessageView {
  return {
    id: uuidv7(),
    senderId: uuidv7(),
    seq: 1,
    kind: "text",
    content: { type: "text", text: "hello" },
    replyToId: null,
    clientTs: isoAt(0),
    createdAt: isoAt(0),
    editedAt: null,
    deletedAt: null,
    expiresAt: null,
    ...message,
  };
}

export function conversationView(view: Partial<ConversationView> = {}): ConversationView {
  return {
    id: uuidv7(),
    kind: "group",
    name: "Friends",
    avatarBlobId: null,
    createdBy: null,
    createdAt: isoAt(0),
    updatedAt: isoAt(0),
    lastSeq: 0,
    lastMessageAt: null,
    members: [],
    mutedUntil: null,
    lastMessage: null,
    expireSeconds: null,
    pins: [],
    plans: [],
    pinnedAt: null,
    archivedAt: null,
    markedUnread: false,
    favoriteAt: null,
    e2eeSince: null,
    ...view,
  };
}

export function memberView(userId: string, member: Partial<MemberView> = {}): MemberView {
  return {
    ...{ userId, role: "member", joinedAt: isoAt(0), leftAt: null, deliveredSeq: 0, readSeq: 0 },
    ...member,
  };
}

export function planView(conversationId: string, plan: Partial<PlanView> = {}): PlanView {
  return {
    ...{ id: uuidv7(), conversationId, createdBy: null, title: "Trip", emoji: null, cover: null },
    ...{ startsOn: null, endsOn: null, currency: "EUR", createdAt: isoAt(0), updatedAt: isoAt(0) },
    ...plan,
  };
}

export function snapshotFor(meId: string, snapshot: Partial<Snapshot> = {}): Snapshot {
  return {
    me: {
      ...{ id: meId, username: "me", displayName: "Me", avatarBlobId: null, locationSharing: false },
      ...{ createdAt: isoAt(0), deleted: false, status: null, bio: null, city: null, birthday: null },
      ...{ links: [], coverBlobId: null, isAdmin: false, pushPreviews: true, sendReadReceipts: true },
    },
    users: [],
    conversations: [],
    locations: [],
    calls: [],
    blockedUserIds: [],
    moments: [],
    liveShares: [],
    presence: [],
    serverTime: isoAt(0),
    ...snapshot,
  };
}
