import { and, eq, inArray, not, sql } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { ApiError } from "../../foundation/api";
import { isPermanentError } from "../../foundation/transportError";
import type { ConversationEvent } from "../../model/events";
import { LIMITS } from "../../model/limits";
import type { Timer } from "../clock";
import type { SyncContext } from "../dependencies";
import { keepCorrections } from "../lost/lostEdits";
import { findLost } from "../lost/lostMessages";
import { forgetMissed, isMissed, missedHistory } from "../lost/missedHistory";
import { applyHistoryPage } from "./applyMessages";
import { watchMedia } from "./goneMedia";
import { dropOutdatedReactions } from "./outdatedReactions";
import { pageAsOfNow } from "./pageAsOfNow";

const TRY_AGAIN_MS = 30_000;
/** More requests would wait for each other, and some of them too long. */
const CHATS_AT_ONCE = 4;

interface Load {
  hasMore: Promise<boolean>;
  /** What happened in the chat while the page was on its way. The page may not know of it. */
  events: ConversationEvent[];
}

/** Fetches messages from before the phone's first, a page at a time. */
export class History {
  /** One for each chat, so that two callers never fetch the same page. */
  private readonly loads = new Map<string, Load>();
  /** The chats whose missed history is under way, and those that had their turn. */
  private readonly fetching = new Set<string>();
  private readonly tried = new Set<string>();
  private retryTimer: Timer | null = null;

  constructor(private readonly context: SyncContext) {}

  /** False when the service has nothing older. */
  loadOlder(conversationId: string): Promise<boolean> {
    const running = this.loads.get(conversationId);
    if (running) return running.hasMore;
    const events: ConversationEvent[] = [];
    const isCurrent = () => this.loads.get(conversationId)?.events === events;
    const hasMore = this.loadPage(conversationId, events, isCurrent).finally(() => {
      if (isCurrent()) this.loads.delete(conversationId);
    });
    this.loads.set(conversationId, { hasMore, events });
    return hasMore;
  }

  /** After the chat was reset: a page that is under way continues what is stored no longer. */
  startAfresh(conversationId: string) {
    this.loads.delete(conversationId);
    this.tried.delete(conversationId);
    this.fetchNext();
  }

  /** Also what an earlier connection, or an earlier run of the app, didn't get to. */
  fetchMissed() {
    this.context.clock.clearTimeout(this.retryTimer);
    this.retryTimer = null;
    this.tried.clear();
    this.fetchNext();
  }

  /** Goes back to this number. */
  reload(conversationId: string, downToSeq: number): Promise<void> {
    return this.goBack(conversationId, (oldestSeq) => oldestSeq > downToSeq);
  }

  stop() {
    this.context.clock.clearTimeout(this.retryTimer);
  }

  noteEvents(conversationId: string, events: ConversationEvent[]) {
    this.loads.get(conversationId)?.events.push(...events);
  }

  private async goBack(conversationId: string, wantsMore: (oldestSeq: number) => boolean) {
    const { db } = this.context;
    for (let before: number | null | undefined; await this.loadOlder(conversationId); ) {
      const oldestSeq = storedChat(db, conversationId)?.oldestSeq ?? null;
      // A page that brings nothing would be asked for without end.
      if (oldestSeq === null || oldestSeq === before || !wantsMore(oldestSeq)) return;
      before = oldestSeq;
    }
  }

  private async loadPage(
    conversationId: string,
    events: ConversationEvent[],
    isCurrent: () => boolean,
  ): Promise<boolean> {
    const { db, account, fetchHistory, isStopped } = this.context;
    const chat = storedChat(db, conversationId);
    if (!chat || chat.historyComplete || isStopped()) return false;

    const page = await fetchHistory(conversationId, chat.oldestSeq, LIMITS.HISTORY_PAGE_SIZE);
    if (isStopped()) return false;
    if (!isCurrent()) return true; // the chat started afresh meanwhile, so there is all of it again

    const deleted = page.messages.filter(({ deletedAt }) => deletedAt !== null);
    const forgetGone = watchMedia(
      this.context,
      deleted.map(({ id }) => id),
    );
    db.transaction((tx) => {
      const current = pageAsOfNow(page, [...events, ...waitingReactions(tx, conversationId, account.meId)]);
      dropOutdatedReactions(tx, conversationId, current, chat.oldestSeq);
      findLost(tx, chat, page, account);
      keepCorrections(tx, current.messages, account, () =>
        applyHistoryPage(tx, conversationId, current, account),
      );
    });
    forgetGone();
    if (account.hasQueued) void this.context.outbox.drain();
    return page.hasMore;
  }

  private fetchNext() {
    const { db, log, isStopped } = this.context;
    if (isStopped() || this.fetching.size >= CHATS_AT_ONCE) return;
    const next = missedHistory(db).find(
      ({ conversationId: id }) => !this.fetching.has(id) && !this.tried.has(id),
    );
    if (!next) return;
    const { conversationId } = next;
    this.fetching.add(conversationId);
    this.tried.add(conversationId);
    this.goBack(conversationId, () => isMissed(db, conversationId))
      .catch((error) => this.postpone(conversationId, error))
      .finally(() => {
        this.fetching.delete(conversationId);
        this.fetchNext();
      })
      .catch((error) => log("could not go on with missed history", error));
    this.fetchNext();
  }

  private postpone(conversationId: string, error: unknown) {
    const { db, clock, log, isStopped } = this.context;
    if (isStopped()) return;
    log("could not fetch missed history", error);
    if (error instanceof ApiError && isPermanentError(error.code)) forgetMissed(db, conversationId);
    else this.retryTimer ??= clock.setTimeout(() => this.fetchMissed(), TRY_AGAIN_MS);
  }
}

/** The events that will come of the person's own reactions, once the service has heard of them. */
function waitingReactions(db: AppDatabase, conversationId: string, meId: string): ConversationEvent[] {
  const isReaction = inArray(outbox.op, ["reaction.set", "reaction.unset"]);
  const isToDeleted = sql`exists (
    select 1 from ${messages} where ${messages.id} = ${outbox.payload} ->> '$.messageId' and ${messages.deletedAt} is not null)`;
  const waiting = db
    .select()
    .from(outbox)
    .where(and(eq(outbox.conversationId, conversationId), isReaction, not(isToDeleted)))
    .orderBy(outbox.createdAt, sql`rowid`)
    .all();
  return waiting.map(({ op, payload, createdAt }) => ({
    type: op === "reaction.set" ? "reaction.added" : "reaction.removed",
    ...{ conversationId, seq: 0, actorId: meId, createdAt: new Date(createdAt).toISOString() },
    ...{ messageId: String(payload.messageId), userId: meId, emoji: String(payload.emoji) },
  }));
}

function storedChat(db: AppDatabase, conversationId: string) {
  return db.select().from(conversations).where(eq(conversations.id, conversationId)).get();
}
