import { and, eq, isNull, like, not } from "drizzle-orm";
import * as core from "../crypto/core";
import { areNewerReadersSeen, hasNewerReaders } from "../crypto/keyRights";
import { hasStrangersSince, timeInChat } from "../crypto/readers";
import { oneOf } from "../db/batches";
import { type AppDatabase, db } from "../db/connection";
import { getConversation } from "../db/conversationQueries";
import { messages } from "../db/schema/chats";
import { kv, scheduledMessages } from "../db/schema/queues";
import { ApiError, getApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { ourAnswer } from "../foundation/ourAnswer";
import type { Mention, OpaqueContent } from "../model/content";
import { mentionedUserIds } from "../model/contentRules";
import { uuidv7 } from "../model/ids";
import type { ScheduledMessageView } from "../model/scheduled";
import { type Clock, systemClock, type Timer } from "./clock";
import { maybeEngine } from "./engineInUse";
import { areScheduledLost, forgetLostScheduled } from "./lost/lostScheduled";
import { missedHistory } from "./lost/missedHistory";
import { msOr, msOrNull } from "./times";

export interface ScheduledServices {
  db: AppDatabase;
  api: { scheduled: typeof api.scheduled; conversations: Pick<typeof api.conversations, "schedule"> };
  e2ee: Pick<core.E2ee, "sealContent" | "openOwn">;
  clock: Clock;
  /** Whose engine runs. */
  meId(): string | null;
  /** Differs from sign-in to sign-in; null while nobody is signed in. */
  signedInAs(): string | null;
  /** Its connection has told what happened meanwhile, also whether the service went back. */
  isSynced(): boolean;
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

const LOOK_EVERY_MS = 60_000;
/** So that one of these looks falls into it. */
const DUE_SOON_MS = 2 * LOOK_EVERY_MS;
/** By chat and id: what was written on this phone. */
const WRITTEN_HERE = "scheduled:";
/** By id: what was cancelled on this phone. */
const CANCELLED = "scheduledCancelled:";

/**
 * Messages that the service sends at their time, whether this phone is on or not. They go to it directly, so these
 * functions fail without a connection and then change nothing. The app has one set of them; tests have one for each
 * phone they play.
 */
export function createScheduled({ db, api, e2ee, clock, meId, signedInAs, isSynced }: ScheduledServices) {
  /** Counts what was stored here, so that a list asked for before is known as old. */
  let changes = 0;
  /** The last list came too early to take anything away. */
  let isListDue = false;

  async function scheduleText({ id = uuidv7(clock.now()), conversationId, ...wanted }: ScheduledText) {
    const { text, mentions, replyToId } = wanted;
    const sendAt = wanted.sendAt.toISOString();
    const content = { type: "text", text, ...(mentions.length > 0 && { mentions }) };
    const sealedAt = timeInChat(db, conversationId, clock.now());
    const written: WrittenText = { content, sealedAt, sendAt: wanted.sendAt.getTime() };
    const sealed = await e2ee.sealContent(conversationId, id, "text", content);
    const body = sealed ? sealedBody(sealed, content) : { content };
    keepWritten(db, { id, conversationId }, written); // the answer may get lost
    db.delete(kv)
      .where(eq(kv.key, CANCELLED + id))
      .run();
    const request = api.conversations
      .schedule(conversationId, { id, replyToId, kind: "text", sendAt, ...body })
      .then((answer) => ourAnswer(answer, "sendAt"))
      .catch((error) => changeIfThere(error, id, sendAt, body));
    await storing(request, (answer) => {
      if (!answer) return;
      keepWritten(db, { id, conversationId }, written); // a list that came meanwhile may not have had it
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
      throw isGone(failure) ? error : failure;
    }
  }

  async function rescheduleMessage(id: string, sendAt: Date) {
    await storing(api.scheduled.reschedule(id, sendAt.toISOString()), (answer) => {
      const written = writtenHere(db, answer);
      if (written) keepWritten(db, answer, { ...written, sendAt: sendAt.getTime() });
      applyScheduled(db, answer);
    });
  }

  async function cancelScheduled(id: string) {
    await storing(api.scheduled.cancel(id), () => {
      remove(id);
      const note = { key: CANCELLED + id, value: "" };
      db.insert(kv).values(note).onConflictDoNothing().run();
    });
  }

  /** "sent", or another word when the service could not. */
  async function sendScheduledNow(id: string): Promise<string> {
    const text = storedText(id);
    if (text) await resealText(text, true);
    const { result } = await storing(api.scheduled.sendNow(id), (answer) => {
      if (answer.result === "sent") remove(id);
    });
    if (result !== "sent") await refreshScheduled();
    return result;
  }

  async function refreshScheduled() {
    const [me, asked] = [meId(), signedInAs()];
    while (me) {
      const before = changes;
      const { scheduled } = await api.scheduled.list();
      if (asked !== signedInAs()) return;
      if (before !== changes) continue;
      db.transaction((tx) => {
        // Of what isn't there, nobody knows yet whether the service has sent it or lost it.
        isListDue = !isSynced() || missedHistory(tx).length > 0;
        if (isListDue) {
          for (const view of scheduled) applyScheduled(tx, view);
          return;
        }
        if (areScheduledLost(tx)) keepUnsent(tx, scheduled, me);
        replaceScheduled(tx, scheduled);
      });
      // A service that went back would still send these.
      for (const { id } of cancelledAmong(db, scheduled)) await cancelScheduled(id);
      return;
    }
  }

  /** What was written here and a restored service has lost stands in its chat as not sent, and the person decides. */
  function keepUnsent(db: AppDatabase, listed: ScheduledMessageView[], senderId: string) {
    const isLost = not(
      oneOf(
        scheduledMessages.id,
        listed.map(({ id }) => id),
      ),
    );
    for (const text of db.select().from(scheduledMessages).where(isLost).all()) {
      const { id, conversationId, replyToId } = text;
      const content = writtenHere(db, text)?.content;
      if (!content) continue;
      const message = { id, conversationId, senderId, replyToId, clientTs: clock.now() };
      const writtenAfter = getConversation(db, conversationId)?.lastSeq;
      db.insert(messages)
        .values({ ...message, kind: "text", content, status: "failed", writtenAfter })
        .onConflictDoNothing()
        .run();
    }
    forgetLostScheduled(db);
  }

  /**
   * Whoever came to the chat since a text was sealed, or has other keys now, could not read it once it is sent. It is
   * sealed anew for them when the person here has seen that, or when it is due: a key that is shown for a moment would
   * read it days before it is sent. It is for nobody whose joining no event tells. Only what was written here is sealed:
   * the service's list can hold anything, and this signs it in the person's name.
   */
  async function resealScheduled() {
    if (isSynced() && (isListDue || areScheduledLost(db))) await refreshScheduled().catch(() => {}); // likewise
    const waiting = db.select().from(scheduledMessages).where(isNull(scheduledMessages.failedAt)).all();
    for (const text of waiting) await resealText(text).catch(() => {}); // the next look tries again
  }

  async function resealText(text: TextInChat, isSentNow = false) {
    const { id, conversationId } = text;
    const [me, written] = [meId(), writtenHere(db, text)];
    if (!me || !written || !hasNewerReaders(db, conversationId, me, written.sealedAt)) return;
    const { content } = written;
    const mayGo = () => isSentNow || maySealAnew(conversationId, written, me);
    if (!mayGo()) return;
    const sealedAt = timeInChat(db, conversationId, clock.now());
    const sealed = await e2ee.sealContent(conversationId, id, "text", content);
    if (!sealed || !mayGo()) return; // other keys may have been shown just then
    const body = sealedBody(sealed, content);
    try {
      await storing(api.scheduled.reseal(id, body.content, body.mentions), (answer) => {
        const view = ourAnswer(answer, "sendAt"); // or it would never be sealed for them
        keepWritten(db, text, { ...written, sealedAt });
        applyScheduled(db, view);
      });
    } catch (error) {
      // Sent or cancelled in the meantime. The others still have to be sealed.
      if (!isGone(error)) throw error;
    }
  }

  function maySealAnew(conversationId: string, { sendAt, sealedAt }: WrittenText, me: string): boolean {
    if (hasStrangersSince(db, conversationId, me, sealedAt)) return false;
    const isDue = Math.abs(sendAt - clock.now()) < DUE_SOON_MS;
    return isDue || areNewerReadersSeen(db, conversationId, me, sealedAt);
  }

  /** Looks after them until the function that it answers is called. */
  function watchScheduled(): () => void {
    let timer: Timer;
    const look = () => {
      timer = clock.setTimeout(look, LOOK_EVERY_MS);
      void resealScheduled();
    };
    look();
    return () => clock.clearTimeout(timer);
  }

  /** Always the plain text, also of a chat that is sealed. What was written here stays as it was written. */
  function applyScheduled(db: AppDatabase, view: ScheduledMessageView) {
    const { id, ...row } = {
      id: view.id,
      conversationId: view.conversationId,
      kind: view.kind,
      content: writtenHere(db, view)?.content ?? e2ee.openOwn(db, view) ?? { type: "text", text: "" },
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

  function storedText(id: string) {
    return db.select().from(scheduledMessages).where(eq(scheduledMessages.id, id)).get();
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
    watchScheduled,
    applyScheduled,
    replaceScheduled,
  };
}

type TextInChat = Pick<ScheduledMessageView, "id" | "conversationId">;

interface WrittenText {
  content: OpaqueContent;
  /** By the chat's time. */
  sealedAt: number;
  /** As the person wants it. The service could call anything due. */
  sendAt: number;
}

function keepWritten(db: AppDatabase, text: TextInChat, written: WrittenText) {
  const value = JSON.stringify(written);
  db.insert(kv)
    .values({ key: writtenKey(text), value })
    .onConflictDoUpdate({ target: kv.key, set: { value } })
    .run();
}

function writtenHere(db: AppDatabase, text: TextInChat): WrittenText | null {
  const kept = db
    .select()
    .from(kv)
    .where(eq(kv.key, writtenKey(text)))
    .get();
  if (!kept) return null;
  const written: WrittenText | OpaqueContent = JSON.parse(kept.value);
  // Earlier versions kept the content alone.
  if ("sealedAt" in written) return written as WrittenText;
  return { content: written as OpaqueContent, sealedAt: 0, sendAt: 0 };
}

function writtenKey({ id, conversationId }: TextInChat) {
  return `${WRITTEN_HERE}${conversationId}:${id}`;
}

function cancelledAmong(db: AppDatabase, listed: ScheduledMessageView[]) {
  const keys = listed.map(({ id }) => CANCELLED + id);
  const notes = db.select({ key: kv.key }).from(kv).where(oneOf(kv.key, keys)).all();
  const cancelled = new Set(notes.map(({ key }) => key));
  return listed.filter(({ id }) => cancelled.has(CANCELLED + id));
}

function isGone(error: unknown): boolean {
  return error instanceof ApiError && error.status === 404;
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
  watchScheduled,
  applyScheduled,
  replaceScheduled,
} = createScheduled({
  ...{ db, api, e2ee: core, clock: systemClock },
  meId: () => maybeEngine()?.meId ?? null,
  signedInAs: getApiToken,
  isSynced: () => maybeEngine()?.state === "synced",
});
