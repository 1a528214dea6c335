import { eq, isNull, not } from "drizzle-orm";
import * as core from "../../crypto/core";
import { timeInChat } from "../../crypto/readers";
import { oneOf } from "../../db/batches";
import { type AppDatabase, db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import { messages } from "../../db/schema/chats";
import { scheduledMessages } from "../../db/schema/queues";
import { ApiError, getApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { ourAnswer } from "../../foundation/ourAnswer";
import type { Mention, OpaqueContent } from "../../model/content";
import { mentionedUserIds } from "../../model/contentRules";
import { uuidv7 } from "../../model/ids";
import type { ScheduledMessageView } from "../../model/scheduled";
import { type Clock, systemClock, type Timer } from "../clock";
import { maybeEngine } from "../engineInUse";
import { areScheduledLost, forgetLostScheduled } from "../lost/lostScheduled";
import { missedHistory } from "../lost/missedHistory";
import { msOr, msOrNull } from "../times";
import { sealedAnew } from "./sealedAnew";
import {
  forgetCancelled,
  forgetWritten,
  forgetWrittenBeside,
  isCancelled,
  keepWritten,
  noteCancelled,
  type TextInChat,
  type WrittenText,
  writtenHere,
} from "./writtenTexts";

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

interface NewText {
  /** Made once for what the person wants sent. Asked for again after a lost answer, it still goes out once. */
  id?: string;
  conversationId: string;
  text: string;
  mentions: Mention[];
  replyToId: string | null;
  sendAt: Date;
}

const LOOK_EVERY_MS = 60_000;

/**
 * Messages that the service sends at their time, whether this phone is on or not. They go to it directly, so these
 * functions fail without a connection and then change nothing.
 */
export class ScheduledTexts {
  /** Counts what was stored here, so that a list asked for before is known as old. */
  private changes = 0;
  /** The last list came too early to take anything away. */
  private isListDue = false;

  constructor(private readonly services: ScheduledServices) {}

  async scheduleText({ id = uuidv7(this.services.clock.now()), conversationId, ...wanted }: NewText) {
    const { db, api, e2ee, clock } = this.services;
    const { text, mentions, replyToId } = wanted;
    const sendAt = wanted.sendAt.toISOString();
    const content = { type: "text", text, ...(mentions.length > 0 && { mentions }) };
    const sealedAt = timeInChat(db, conversationId, clock.now());
    const written: WrittenText = { content, sealedAt, sendAt: wanted.sendAt.getTime() };
    const sealed = await e2ee.sealContent(conversationId, id, "text", content);
    const body = sealed ? sealedBody(sealed, content) : { content };
    keepWritten(db, { id, conversationId }, written); // the answer may get lost
    forgetCancelled(db, id);
    const request = api.conversations
      .schedule(conversationId, { id, replyToId, kind: "text", sendAt, ...body })
      .then((answer) => ourAnswer(answer, "sendAt"))
      .catch((error) => this.changeIfThere(error, id, sendAt, body));
    await this.storing(request, (answer) => {
      if (!answer) return;
      keepWritten(db, { id, conversationId }, written); // a list that came meanwhile may not have had it
      this.applyScheduled(db, answer);
    });
  }

  async rescheduleMessage(id: string, sendAt: Date) {
    const { db, api } = this.services;
    await this.storing(api.scheduled.reschedule(id, sendAt.toISOString()), (answer) => {
      const written = writtenHere(db, answer);
      if (written) keepWritten(db, answer, { ...written, sendAt: sendAt.getTime() });
      this.applyScheduled(db, answer);
    });
  }

  async cancelScheduled(id: string) {
    const { db, api } = this.services;
    await this.storing(api.scheduled.cancel(id), () => {
      this.remove(id);
      noteCancelled(db, id);
    });
  }

  /** "sent", or another word when the service could not. */
  async sendScheduledNow(id: string): Promise<string> {
    const { db, api } = this.services;
    const text = db.select().from(scheduledMessages).where(eq(scheduledMessages.id, id)).get();
    if (text) await this.resealText(text, true);
    const { result } = await this.storing(api.scheduled.sendNow(id), (answer) => {
      if (answer.result === "sent") this.remove(id);
    });
    if (result !== "sent") await this.refreshScheduled();
    return result;
  }

  async refreshScheduled() {
    const { db, api, meId, signedInAs, isSynced } = this.services;
    const [me, asked] = [meId(), signedInAs()];
    while (me) {
      const before = this.changes;
      const { scheduled } = await api.scheduled.list();
      if (asked !== signedInAs()) return;
      if (before !== this.changes) continue;
      db.transaction((tx) => {
        // Of what isn't there, nobody knows yet whether the service has sent it or lost it.
        this.isListDue = !isSynced() || missedHistory(tx).length > 0;
        if (this.isListDue) {
          for (const view of scheduled) this.applyScheduled(tx, view);
          return;
        }
        if (areScheduledLost(tx)) this.keepUnsent(tx, scheduled, me);
        this.replaceScheduled(tx, scheduled);
      });
      // A service that went back would still send these.
      for (const { id } of scheduled) if (isCancelled(db, id)) await this.cancelScheduled(id);
      return;
    }
  }

  /** For those who have come to their chats since. */
  async resealScheduled() {
    const { db, isSynced } = this.services;
    if (isSynced() && (this.isListDue || areScheduledLost(db))) {
      await this.refreshScheduled().catch(() => {}); // the next look tries again
    }
    const waiting = db.select().from(scheduledMessages).where(isNull(scheduledMessages.failedAt)).all();
    for (const text of waiting) await this.resealText(text).catch(() => {}); // likewise
  }

  /** Looks after them until the function that it answers is called. */
  watchScheduled(): () => void {
    const { clock } = this.services;
    let timer: Timer;
    const look = () => {
      timer = clock.setTimeout(look, LOOK_EVERY_MS);
      void this.resealScheduled();
    };
    look();
    return () => clock.clearTimeout(timer);
  }

  /** Always the plain text, also of a chat that is sealed. What was written here stays as it was written. */
  applyScheduled(db: AppDatabase, view: ScheduledMessageView) {
    const { e2ee, clock } = this.services;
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

  replaceScheduled(db: AppDatabase, views: ScheduledMessageView[]) {
    db.transaction((tx) => {
      tx.delete(scheduledMessages).where(isBeside(views)).run();
      for (const view of views) this.applyScheduled(tx, view);
      forgetWrittenBeside(tx, views);
    });
  }

  /** The service may have the text from an earlier try, then perhaps for another time. Null when it was sent since. */
  private async changeIfThere(
    error: unknown,
    id: string,
    sendAt: string,
    { content, mentions }: ScheduledBody,
  ): Promise<ScheduledMessageView | null> {
    const { db, api } = this.services;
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

  /** What was written here and a restored service has lost stands in its chat as not sent, and the person decides. */
  private keepUnsent(db: AppDatabase, listed: ScheduledMessageView[], senderId: string) {
    for (const text of db.select().from(scheduledMessages).where(isBeside(listed)).all()) {
      const { id, conversationId, replyToId } = text;
      const content = writtenHere(db, text)?.content;
      if (!content) continue;
      const message = { id, conversationId, senderId, replyToId, clientTs: this.services.clock.now() };
      const writtenAfter = getConversation(db, conversationId)?.lastSeq;
      db.insert(messages)
        .values({ ...message, kind: "text", content, status: "failed", writtenAfter })
        .onConflictDoNothing()
        .run();
    }
    forgetLostScheduled(db);
  }

  private async resealText(text: TextInChat, isSentNow = false) {
    const { db, api, meId } = this.services;
    const me = meId();
    const anew = me && (await sealedAnew(this.services, text, me, isSentNow));
    if (!anew) return;
    const { content, mentions } = sealedBody(anew.sealed, anew.written.content);
    try {
      await this.storing(api.scheduled.reseal(text.id, content, mentions), (answer) => {
        const view = ourAnswer(answer, "sendAt"); // or it would never be sealed for them
        keepWritten(db, text, anew.written);
        this.applyScheduled(db, view);
      });
    } catch (error) {
      // Sent or cancelled in the meantime. The others still have to be sealed.
      if (!isGone(error)) throw error;
    }
  }

  private remove(id: string) {
    const { db } = this.services;
    const text = db.delete(scheduledMessages).where(eq(scheduledMessages.id, id)).returning().get();
    if (text) forgetWritten(db, text);
  }

  /** Signing out empties the database; an answer that comes later must not write into it. */
  private async storing<Answer>(request: Promise<Answer>, store: (answer: Answer) => void): Promise<Answer> {
    const { signedInAs } = this.services;
    const asked = signedInAs();
    const answer = await request;
    if (asked === signedInAs()) {
      store(answer);
      this.changes++;
    }
    return answer;
  }
}

function isBeside(listed: TextInChat[]) {
  const ids = listed.map(({ id }) => id);
  return not(oneOf(scheduledMessages.id, ids));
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

const ours = new ScheduledTexts({
  ...{ db, api, e2ee: core, clock: systemClock },
  meId: () => maybeEngine()?.meId ?? null,
  signedInAs: getApiToken,
  isSynced: () => maybeEngine()?.state === "synced",
});

export const scheduleText = ours.scheduleText.bind(ours);
export const rescheduleMessage = ours.rescheduleMessage.bind(ours);
export const cancelScheduled = ours.cancelScheduled.bind(ours);
export const sendScheduledNow = ours.sendScheduledNow.bind(ours);
export const refreshScheduled = ours.refreshScheduled.bind(ours);
export const resealScheduled = ours.resealScheduled.bind(ours);
export const watchScheduled = ours.watchScheduled.bind(ours);
export const applyScheduled = ours.applyScheduled.bind(ours);
export const replaceScheduled = ours.replaceScheduled.bind(ours);
