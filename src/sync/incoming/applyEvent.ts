import { and, eq, sql } from "drizzle-orm";
import type { SQLiteUpdateSetSource } from "drizzle-orm/sqlite-core";
import { noteJoining, noteReaders } from "../../crypto/readers";
import { dropSealedReaction, hideReaction } from "../../crypto/sealedReactions";
import { oneOf } from "../../db/batches";
import { chatSettings } from "../../db/chatRights";
import type { AppDatabase } from "../../db/handle";
import { allMemberIds } from "../../db/peopleQueries";
import { given, prepared } from "../../db/prepared";
import { conversationMembers, conversations, pins } from "../../db/schema/chats";
import { liveShares } from "../../db/schema/places";
import { scheduledMessages } from "../../db/schema/queues";
import { applyViewOnceOpened } from "../../media-pipeline/viewOnceOpens";
import type { ConversationEvent } from "../../model/events";
import type { ServerFrame } from "../../model/serverFrames";
import type { SyncAccount } from "../account";
import { findReplaced } from "../lost/lostMessages";
import { applyPlanEvent } from "../plans/applyPlans";
import { msOr } from "../times";
import { applyDeletion, applyEdits } from "./applyEdits";
import { removeLiveShare } from "./applyLocations";
import { addReactions, bumpConversationStats, upsertMessages } from "./applyMessages";
import { clearOwn } from "./expiry";
import { writeNotice } from "./notices";

type EventResult = "applied" | "gap" | "unknown" | "duplicate";

type EventsPage = Pick<Extract<ServerFrame, { type: "events" }>, "conversationId" | "events">;
type Event<Type extends ConversationEvent["type"]> = Extract<ConversationEvent, { type: Type }>;

export function applyEvent(db: AppDatabase, event: ConversationEvent, account: SyncAccount): EventResult {
  const cursor = cursorOf(db, event.conversationId);
  if (cursor === null) return "unknown";
  if (event.seq <= cursor) return "duplicate";
  if (event.seq > cursor + 1) return "gap";
  applyInOrder(db, [event], account);
  return "applied";
}

/** Applies the page up to the first gap. */
export function applyEventsPage(db: AppDatabase, page: EventsPage, account: SyncAccount) {
  const cursor = cursorOf(db, page.conversationId);
  if (cursor === null) return { applied: 0, gap: false };
  const due: ConversationEvent[] = [];
  let gap = false;
  for (const event of page.events) {
    const next = cursor + due.length + 1;
    if (event.seq === next) due.push(event);
    else if (event.seq > next) {
      gap = true;
      break;
    }
  }
  if (due.length > 0) {
    // What comes live follows this connection's own answers: there nothing can have been lost in between.
    findReplaced(db, due, account);
    applyInOrder(db, due, account);
  }
  return { applied: due.length, gap };
}

function cursorOf(db: AppDatabase, conversationId: string): number | null {
  return chatCursor(db).get({ conversationId })?.cursorSeq ?? null;
}

const chatCursor = prepared((db) =>
  db
    .select({ cursorSeq: conversations.cursorSeq })
    .from(conversations)
    .where(eq(conversations.id, given("conversationId")))
    .prepare(),
);

/** One transaction for all of them, since each takes about as long as an event. */
function applyInOrder(db: AppDatabase, events: ConversationEvent[], account: SyncAccount) {
  try {
    account.heldChanges.restoredOnFailure(() => db.transaction((tx) => applyAll(tx, events, account)));
  } catch (error) {
    if (events.length === 1) throw error;
    // Those before the one that can't be applied must not wait for it.
    for (const event of events) applyInOrder(db, [event], account);
  }
}

function applyAll(db: AppDatabase, events: ConversationEvent[], account: SyncAccount) {
  // Messages and their edits go first, all at once: whatever else the page says of one comes later in it.
  addMessages(db, ofType(events, "message.new"), account);
  applyEdits(db, ofType(events, "message.edited"), account);

  applyChanges(db, events, account);

  const { conversationId, seq } = events.at(-1)!;
  moveCursor(db).run({ conversationId, seq });
}

const moveCursor = prepared((db) =>
  db
    .update(conversations)
    .set({ cursorSeq: sql`${given("seq")}`, lastSeq: sql`max(${conversations.lastSeq}, ${given("seq")})` })
    .where(eq(conversations.id, given("conversationId")))
    .prepare(),
);

function applyChanges(db: AppDatabase, events: ConversationEvent[], account: SyncAccount) {
  let added: Event<"reaction.added">[] = [];
  for (const event of events) {
    if (event.type === "message.new" || event.type === "message.edited") continue; // done already
    if (event.type === "reaction.added") {
      added.push(event);
      continue;
    }
    if (event.type === "reaction.removed" || event.type === "message.deleted") {
      addReactions(db, added, account.now());
      added = [];
    }
    applyChange(db, event, account);
    writeNotice(db, event, account.now());
  }
  addReactions(db, added, account.now());
}

function addMessages(db: AppDatabase, events: Event<"message.new">[], account: SyncAccount) {
  const [first] = events;
  if (!first) return;
  const arrived = events.map(({ message }) => message);
  upsertMessages(db, arrived, account);
  const newestAt = Math.max(...arrived.map(({ createdAt }) => msOr(createdAt, account.now())));
  bumpConversationStats(db, [{ conversationId: first.conversationId, seq: first.seq, at: newestAt }]);

  const own = arrived.filter(({ senderId }) => senderId === account.meId);
  if (own.length === 0) return;
  const ids = own.map(({ id }) => id);
  db.delete(scheduledMessages).where(oneOf(scheduledMessages.id, ids)).run();
  clearOwn(db, first.conversationId, own, account);
}

function ofType<Type extends ConversationEvent["type"]>(events: ConversationEvent[], type: Type) {
  return events.filter((event): event is Event<Type> => event.type === type);
}

function applyChange(db: AppDatabase, event: ConversationEvent, account: SyncAccount) {
  const { conversationId } = event;
  const at = msOr(event.createdAt, account.now());
  switch (event.type) {
    case "message.deleted":
      return applyDeletion(db, event, account);
    case "message.pinned": {
      const { messageId, actorId } = event;
      const pin = { messageId, conversationId, pinnedBy: actorId, pinnedAt: at };
      return void db.insert(pins).values(pin).onConflictDoNothing().run();
    }
    case "message.unpinned":
      return void db.delete(pins).where(eq(pins.messageId, event.messageId)).run();
    case "message.opened":
      return applyViewOnceOpened(db, event, account.meId, account.now());

    case "reaction.removed":
      return hideReaction(db, event.messageId, event.userId, event.emoji);
    case "reaction.sealed.added": {
      const { reactionId: id, messageId, userId, sealed } = event;
      const reaction = { id, conversationId, messageId, userId, sealed, createdAt: at };
      return account.e2ee.receiveSealedReaction(db, reaction);
    }
    case "reaction.sealed.removed":
      return dropSealedReaction(db, event.reactionId, event.userId);

    case "member.added":
      return addMember(db, event, at, account);
    case "member.left":
      return removeMember(db, event, at, account);
    case "member.role":
      return updateMember(db, event, { role: event.role });

    case "conversation.renamed":
      return updateChat(db, conversationId, { name: event.name });
    case "conversation.expiry":
      return updateChat(db, conversationId, { expireSeconds: event.expireSeconds });
    case "conversation.posting":
      return updateChat(db, conversationId, { postMessages: event.who });
    case "conversation.permission": {
      const { permissions } = chatSettings(db, conversationId);
      return updateChat(db, conversationId, {
        permissions: { ...permissions, [event.permission]: event.value },
      });
    }

    case "plan.saved":
    case "plan.deleted":
    case "expense.saved":
    case "expense.deleted":
    case "checklist.saved":
    case "checklist.deleted":
      account.planChanges++;
      account.hasQueued = applyPlanEvent(db, event, account.meId) || account.hasQueued;
      return;
  }
}

function addMember(db: AppDatabase, event: Event<"member.added">, at: number, account: SyncAccount) {
  const { conversationId, userId, history, actorId, via, fromCommunity } = event;
  if (!canJoin(db, conversationId, userId)) return;
  account.e2ee.forgetPlan(conversationId);
  db.insert(conversationMembers)
    .values({ conversationId, userId, joinedAt: at, readSeq: 0 })
    .onConflictDoUpdate({
      target: [conversationMembers.conversationId, conversationMembers.userId],
      set: { leftAt: null, joinedAt: at },
    })
    .run();
  noteReaders(db, [conversationId], account.now());
  // Only where the notice says so: of those whom nobody added, it doesn't.
  const sharesHistory = history === true && !via && !fromCommunity && actorId !== userId;
  noteJoining(db, conversationId, userId, sharesHistory);
  if (userId !== account.meId) return;
  updateChat(db, conversationId, {
    left: false,
    arrivedAt: sql`iif(${conversations.left}, ${account.now()}, ${conversations.arrivedAt})`,
    ...(history && { historyComplete: false }),
  });
}

/** Nobody joins a direct chat: the person here writes to one other alone. */
function canJoin(db: AppDatabase, conversationId: string, userId: string): boolean {
  const isChat = eq(conversations.id, conversationId);
  const chat = db.select({ kind: conversations.kind }).from(conversations).where(isChat).get();
  return chat?.kind !== "direct" || allMemberIds(db, conversationId).includes(userId);
}

function removeMember(db: AppDatabase, event: Event<"member.left">, at: number, account: SyncAccount) {
  const { conversationId, userId } = event;
  account.e2ee.retireOwnKeys(db, conversationId);
  updateMember(db, event, { leftAt: at, role: "member" });
  noteReaders(db, [conversationId], account.now());
  if (userId !== account.meId) return removeLiveShare(db, userId, conversationId);
  updateChat(db, conversationId, { left: true });
  db.delete(liveShares).where(eq(liveShares.conversationId, conversationId)).run();
}

function updateMember(
  db: AppDatabase,
  { conversationId, userId }: { conversationId: string; userId: string },
  changes: Partial<typeof conversationMembers.$inferSelect>,
) {
  db.update(conversationMembers)
    .set(changes)
    .where(
      and(eq(conversationMembers.conversationId, conversationId), eq(conversationMembers.userId, userId)),
    )
    .run();
}

function updateChat(
  db: AppDatabase,
  conversationId: string,
  changes: SQLiteUpdateSetSource<typeof conversations>,
) {
  db.update(conversations).set(changes).where(eq(conversations.id, conversationId)).run();
}
