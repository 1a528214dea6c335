import { and, eq, isNull, like, not } from "drizzle-orm";
import * as core from "../crypto/core";
import { oneOf } from "../db/batches";
import { type AppDatabase, db } from "../db/connection";
import { conversationMembers, messages } from "../db/schema/chats";
import { kv, scheduledMessages } from "../db/schema/queues";
import { ApiError, getApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import type { Mention, OpaqueContent } from "../model/content";
import { mentionedUserIds } from "../model/contentRules";
import { uuidv7 } from "../model/ids";
import type { ScheduledMessageView } from "../model/scheduled";
import { type Clock, systemClock, type Timer } from "./clock";
import { msOr, msOrNull } from "./times";

export interface ScheduledServices {
  db: AppDatabase;
  api: { scheduled: typeof api.scheduled; conversations: Pick<typeof api.conversations, "schedule"> };
  e2ee: Pick<core.E2ee, "sealContent" | "openOwn">;
  clock: Clock;
  /** Differs from sign-in to sign-in; null while nobody is signed in. */
  signedInAs(): string | null;
}

interface ScheduledText {
  /** Made once for what the person wants sent. Asked for again after a lost answer, it still goes out once. */
  id?: string;
  conversationId: string;
  text: string;
  mentions: Mention[];
  replyToId: string | null;
  sendAt: Date;
}

const RESEAL_DELAY_MS = 2000;
/** By chat and id: what was written on this phone. */
const WRITTEN_HERE = "scheduled:";

/**
 * Messages that the service sends at their time, whether this phone is on or not. They go to it directly, so these
 * functions fail without a connection and then change nothing. The app has one set of them; tests have one for each
 * phone they play.
 */
export function createScheduled({ db, api, e2ee, clock, signedInAs }: ScheduledServices) {
  const reseals = new Map<string, Timer>();
  /** Counts what was stored here, so that a list asked for before is known as old. */
  let changes = 0;

  async function scheduleText({ id = uuidv7(clock.now()), conversationId, ...written }: ScheduledText) {
    const { text, mentions, replyToId } = written;
    const sendAt = written.sendAt.toISOString();
    const content = { type: "text", text, ...(mentions.length > 0 && { mentions }) };
    const sealed = await e2ee.sealContent(conversationId, id, "text", content);
    const body = sealed ? sealedBody(sealed, content) : { content };
    keepWritten(db, { id, conversationId }, content); // the answer may get lost
    const request = api.conversations
      .schedule(conversationId, { id, replyToId, kind: "text", sendAt, ...body })
      .catch((error) => changeIfThere(error, id, sendAt, body));
    await storing(request, (answer) => {
      if (!answer) return;
      keepWritten(db, { id, conversationId }, content); // a list that came meanwhile may not have had it
      applyScheduled(db, answer);
    });
  }

  /** The service may have the text from an earlier try, then perhaps for another time. Null when it was sent since. */
  async function changeIfThere(
    error: unknown,
    id: string,
    sendAt: string,
    { content, mentions }: ScheduledBody,
  ): Promise<ScheduledMessageView | null> {
    if (!(error instanceof ApiError && error.code === "conflict")) throw error;
    if (db.select({ id: messages.id }).from(messages).where(eq(messages.id, id)).get()) return null;
    try {
      await api.scheduled.reseal(id, content, mentions);
      return await api.scheduled.reschedule(id, sendAt);
    } catch (failure) {
      // It isn't there: the conflict was about something else, such as too many scheduled texts.
      throw failure instanceof ApiError && failure.status === 404 ? error : failure;
    }
  }

  async function rescheduleMessage(id: string, sendAt: Date) {
    await storing(api.scheduled.reschedule(id, sendAt.toISOString()), (answer) => applyScheduled(db, answer));
  }

  async function cancelScheduled(id: string) {
    await storing(api.scheduled.cancel(id), () => remove(id));
  }

  /** "sent", or another word when the service could not. */
  async function sendScheduledNow(id: string): Promise<string> {
    const { result } = await storing(api.scheduled.sendNow(id), (answer) => {
      if (answer.result === "sent") remove(id);
    });
    if (result !== "sent") await refreshScheduled();
    return result;
  }

  async function refreshScheduled() {
    const asked = signedInAs();
    for (;;) {
      const before = changes;
      const { scheduled } = await api.scheduled.list();
      if (asked !== signedInAs()) return;
      if (before === changes) return replaceScheduled(db, scheduled);
    }
  }

  /**
   * For everybody who is in the chat now: nobody else could read the messages once they are sent. Only what was
   * written here: the service's list can hold anything, and this signs it in the person's name.
   */
  async function resealScheduled(conversationId: string) {
    const isWaiting = and(
      eq(scheduledMessages.conversationId, conversationId),
      isNull(scheduledMessages.failedAt),
    );
    for (const { id } of db.select().from(scheduledMessages).where(isWaiting).all()) {
      const content = writtenHere(db, { id, conversationId });
      if (!content) continue;
      const sealed = await e2ee.sealContent(conversationId, id, "text", content);
      if (!sealed) continue;
      const body = sealedBody(sealed, content);
      try {
        await storing(api.scheduled.reseal(id, body.content, body.mentions), (answer) =>
          applyScheduled(db, answer),
        );
      } catch (error) {
        // Sent or cancelled in the meantime. The others still have to be sealed.
        if (!(error instanceof ApiError && error.status === 404)) throw error;
      }
    }
  }

  /** People are often added several at a time. */
  function resealScheduledSoon(conversationId: string, onError: (error: unknown) => void) {
    clock.clearTimeout(reseals.get(conversationId));
    const reseal = () => {
      reseals.delete(conversationId);
      resealScheduled(conversationId).catch(onError);
    };
    reseals.set(conversationId, clock.setTimeout(reseal, RESEAL_DELAY_MS));
  }

  /** In all chats with this person, whose new keys open nothing that was sealed before. */
  function resealScheduledFor(userId: string, onError: (error: unknown) => void) {
    const { conversationId } = scheduledMessages;
    const chats = db
      .selectDistinct({ id: conversationId })
      .from(scheduledMessages)
      .innerJoin(conversationMembers, eq(conversationMembers.conversationId, conversationId))
      .where(eq(conversationMembers.userId, userId))
      .all();
    for (const { id } of chats) resealScheduledSoon(id, onError);
  }

  /** Always the plain text, also of a chat that is sealed. What was written here stays as it was written. */
  function applyScheduled(db: AppDatabase, view: ScheduledMessageView) {
    const { id, ...row } = {
      id: view.id,
      conversationId: view.conversationId,
      kind: view.kind,
      content: writtenHere(db, view) ?? e2ee.openOwn(db, view) ?? { type: "text", text: "" },
      replyToId: view.replyToId,
      sendAt: msOr(view.sendAt, clock.now()),
      createdAt: msOr(view.createdAt, clock.now()),
      failedAt: msOrNull(view.failedAt),
      failure: view.failure,
    };
    db.insert(scheduledMessages)
      .values({ id, ...row })
      .onConflictDoUpdate({ target: scheduledMessages.id, set: row })
      .run();
  }

  function replaceScheduled(db: AppDatabase, views: ScheduledMessageView[]) {
    const ids = views.map(({ id }) => id);
    db.transaction((tx) => {
      tx.delete(scheduledMessages)
        .where(not(oneOf(scheduledMessages.id, ids)))
        .run();
      for (const view of views) applyScheduled(tx, view);
      const known = views.map(writtenKey);
      tx.delete(kv)
        .where(and(like(kv.key, `${WRITTEN_HERE}%`), not(oneOf(kv.key, known))))
        .run();
    });
  }

  function remove(id: string) {
    const text = db.delete(scheduledMessages).where(eq(scheduledMessages.id, id)).returning().get();
    if (text)
      db.delete(kv)
        .where(eq(kv.key, writtenKey(text)))
        .run();
  }

  /** Signing out empties the database; an answer that comes later must not write into it. */
  async function storing<Answer>(request: Promise<Answer>, store: (answer: Answer) => void): Promise<Answer> {
    const asked = signedInAs();
    const answer = await request;
    if (asked === signedInAs()) {
      store(answer);
      changes++;
    }
    return answer;
  }

  return {
    scheduleText,
    rescheduleMessage,
    cancelScheduled,
    sendScheduledNow,
    refreshScheduled,
    resealScheduled,
    resealScheduledSoon,
    resealScheduledFor,
    applyScheduled,
    replaceScheduled,
  };
}

type TextInChat = Pick<ScheduledMessageView, "id" | "conversationId">;

function keepWritten(db: AppDatabase, text: TextInChat, content: OpaqueContent) {
  const value = JSON.stringify(content);
  db.insert(kv)
    .values({ key: writtenKey(text), value })
    .onConflictDoUpdate({ target: kv.key, set: { value } })
    .run();
}

function writtenHere(db: AppDatabase, text: TextInChat): OpaqueContent | null {
  const kept = db
    .select()
    .from(kv)
    .where(eq(kv.key, writtenKey(text)))
    .get();
  return kept ? JSON.parse(kept.value) : null;
}

function writtenKey({ id, conversationId }: TextInChat) {
  return `${WRITTEN_HERE}${conversationId}:${id}`;
}

interface ScheduledBody {
  content: OpaqueContent;
  mentions?: string[];
}

/** The service can't look into a sealed text for the people it mentions. */
function sealedBody(sealed: OpaqueContent, content: OpaqueContent): ScheduledBody {
  const mentions = mentionedUserIds(content);
  return { content: sealed, ...(mentions.length > 0 && { mentions }) };
}

export const {
  scheduleText,
  rescheduleMessage,
  cancelScheduled,
  sendScheduledNow,
  refreshScheduled,
  resealScheduled,
  resealScheduledSoon,
  resealScheduledFor,
  applyScheduled,
  replaceScheduled,
} = createScheduled({ db, api, e2ee: core, clock: systemClock, signedInAs: getApiToken });
