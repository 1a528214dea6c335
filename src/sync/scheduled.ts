import { and, eq, isNull } from "drizzle-orm";
import * as core from "../crypto/core";
import { type AppDatabase, db } from "../db/connection";
import { scheduledMessages } from "../db/schema/queues";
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

export interface ScheduledText {
  conversationId: string;
  text: string;
  mentions: Mention[];
  replyToId: string | null;
  sendAt: Date;
}

const RESEAL_DELAY_MS = 2000;

/**
 * Messages that the service sends at their time, whether this phone is on or not. They go to it directly, so these
 * functions fail without a connection and then change nothing. The app has one set of them; tests have one for each
 * phone they play.
 */
export function createScheduled({ db, api, e2ee, clock, signedInAs }: ScheduledServices) {
  const reseals = new Map<string, Timer>();

  async function scheduleText({ conversationId, text, mentions, replyToId, sendAt }: ScheduledText) {
    const id = uuidv7(clock.now());
    const content = { type: "text", text, ...(mentions.length > 0 && { mentions }) };
    const sealed = await e2ee.sealContent(conversationId, id, "text", content);
    const request = api.conversations.schedule(conversationId, {
      ...{ id, replyToId },
      kind: "text",
      sendAt: sendAt.toISOString(),
      ...(sealed ? sealedBody(sealed, content) : { content }),
    });
    await storing(request, (answer) => applyScheduled(db, { ...answer, content }));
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
    await storing(api.scheduled.list(), ({ scheduled }) => replaceScheduled(db, scheduled));
  }

  /** For everybody who is in the chat now: nobody else could read the messages once they are sent. */
  async function resealScheduled(conversationId: string) {
    const isWaiting = and(
      eq(scheduledMessages.conversationId, conversationId),
      isNull(scheduledMessages.failedAt),
    );
    for (const { id, content } of db.select().from(scheduledMessages).where(isWaiting).all()) {
      if (content.type !== "text" || typeof content.text !== "string" || content.text === "") continue;
      const sealed = await e2ee.sealContent(conversationId, id, "text", content);
      if (!sealed) continue;
      const body = sealedBody(sealed, content);
      try {
        await storing(api.scheduled.reseal(id, body.content, body.mentions), (answer) =>
          applyScheduled(db, { ...answer, content }),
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

  /** Always the plain text, also of a chat that is sealed. */
  function applyScheduled(db: AppDatabase, view: ScheduledMessageView) {
    const { id, ...row } = {
      id: view.id,
      conversationId: view.conversationId,
      kind: view.kind,
      content: e2ee.openOwn(db, view) ?? { type: "text", text: "" },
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
    db.transaction((tx) => {
      tx.delete(scheduledMessages).run();
      for (const view of views) applyScheduled(tx, view);
    });
  }

  function remove(id: string) {
    db.delete(scheduledMessages).where(eq(scheduledMessages.id, id)).run();
  }

  /** Signing out empties the database; an answer that comes later must not write into it. */
  async function storing<Answer>(request: Promise<Answer>, store: (answer: Answer) => void): Promise<Answer> {
    const asked = signedInAs();
    const answer = await request;
    if (asked === signedInAs()) store(answer);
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
    applyScheduled,
    replaceScheduled,
  };
}

/** The service can't look into a sealed text for the people it mentions. */
function sealedBody(sealed: OpaqueContent, content: OpaqueContent) {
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
  applyScheduled,
  replaceScheduled,
} = createScheduled({ db, api, e2ee: core, clock: systemClock, signedInAs: getApiToken });
