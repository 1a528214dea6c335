import { msg, t } from "../foundation/i18n";
import { inOrder } from "../foundation/inOrder";
import { previewText } from "../model/contentRules";
import { isJsonObject } from "../model/json";
import type { NotificationContent, Notifications, ShownNotification } from "../platform/notificationContract";
import { isActiveConversation } from "./activeConversation";
import { MESSAGE_CATEGORY, MESSAGE_UPDATES_CHANNEL, MESSAGES_CHANNEL, READ_ONLY_CATEGORY } from "./kinds";
import type { SealedPush } from "./pushData";

/** Stands for a message that can't be opened, or that nobody may read over the person's shoulder. */
export const SEALED_FALLBACK = msg("New message");

const MAX_LINES = 6;
const MAX_LINE_CHARS = 180;

export type NotificationList = Pick<Notifications, "shown" | "show" | "dismiss">;

/** What this phone knows of pushed messages. */
export interface PushedMessages {
  /** Null when the message stays closed. Failures count as that. */
  open(push: SealedPush): unknown;
  /** Whether only the fact may be shown that something came. */
  isDiscreet(conversationId: string): Promise<boolean>;
  /** Whether the person has a field to write in there. */
  canAnswer(conversationId: string, to: string | null): boolean;
  /** The person has read the chat up to this number. */
  readSeq(conversationId: string): number;
  /** Messages that had their notification, or that are gone. */
  settled: { has(messageId: string): boolean; add(messageId: string): void };
}

/** One message in a notification. The notifications on show are the only place where these are kept. */
interface SealedLine {
  /** Message id. */
  m: string;
  /** Sender's user id. */
  s: string;
  /** Sender's name; may be empty. */
  n: string;
  /** Text. */
  t: string;
  /** Number in the chat. */
  q?: unknown;
}

/** Whoever shows or takes back looks at the list first, so it must not change meanwhile. */
const inTurn = inOrder();

/**
 * Each chat has one notification: a new message joins those that are still unread. `earlier` came together with it, in
 * the same chat.
 */
export function showSealedPush(
  push: SealedPush,
  list: NotificationList,
  messages: PushedMessages,
  earlier: readonly SealedPush[] = [],
): Promise<"duplicate" | "opened" | "sealed"> {
  return inTurn(async () => {
    const { conversationId } = push;
    const readSeq = messages.readSeq(conversationId);
    const shown = await list.shown().catch(() => []);
    const isNew = ({ messageId, seq }: SealedPush) => {
      const isShown = ({ id, data }: ShownNotification) =>
        id === sealedNotificationId(messageId) || linesOf(data).some(({ m }) => m === messageId);
      const isOld = messages.settled.has(messageId) || (seq !== undefined && seq <= readSeq);
      return !isOld && !shown.some(isShown);
    };
    const fresh = [...earlier, push].filter(isNew);
    const newest = fresh.at(-1);
    if (!newest) return "duplicate";

    const { messageId, seq, title, badge } = newest;
    const contents = fresh.slice(-MAX_LINES).map((one) => open(one, messages));
    const ofChat = shown
      .filter(({ data }) => chatOf(data) === conversationId)
      .sort((a, b) => a.shownAt - b.shownAt);
    const lines = fresh.slice(-MAX_LINES).map((one, index) => lineOf(one, contents[index]));
    const unread = ofChat.map(({ data }) => unreadOf(data, readSeq));
    const isDiscreet = await messages.isDiscreet(conversationId);
    const all = [...unread.flatMap(({ lines }) => lines), ...lines].slice(-MAX_LINES);

    await list.show(sealedNotificationId(messageId), {
      ...(title && !isDiscreet && { title }),
      ...(badge !== undefined && { badge }),
      ...contentOf(isDiscreet ? all.map(withoutWords) : all, {
        ...{ to: push.to, seq, conversationId, isDiscreet, title },
        isReadOnly: !messages.canAnswer(conversationId, push.to),
        count: unread.reduce((sum, { count }) => sum + count, fresh.length),
      }),
      channel: MESSAGES_CHANNEL,
    });
    for (const { messageId } of fresh) messages.settled.add(messageId);
    await Promise.allSettled(ofChat.map(({ id }) => list.dismiss(id)));
    return contents.at(-1) ? "opened" : "sealed";
  });
}

/** Without a sound: nobody wants to be told that there is less to read. */
export function retractMessages(gone: ReadonlySet<string>, list: NotificationList): Promise<void> {
  return inTurn(async () => {
    for (const { id, title, data } of await list.shown().catch(() => [])) {
      const lines = linesOf(data);
      const conversationId = chatOf(data);
      const left = lines.filter(({ m }) => !gone.has(m));
      const isMeant = conversationId
        ? left.length < lines.length
        : isJsonObject(data) && typeof data.messageId === "string" && gone.has(data.messageId);
      if (!isMeant) continue;
      // Over its own chat the phone would not show it again, and would leave it as it was.
      if (!conversationId || left.length === 0 || isActiveConversation(conversationId)) {
        await list.dismiss(id).catch(() => {});
        continue;
      }

      const { to, seq, isDiscreet, isReadOnly } = data as Record<string, unknown>;
      const count = Math.max(left.length, countOf(data) - (lines.length - left.length));
      await list.show(id, {
        ...(title && { title }),
        ...contentOf(left, {
          ...{ to, seq, conversationId, title, count },
          ...{ isDiscreet: isDiscreet === true, isReadOnly: isReadOnly === true },
        }),
        channel: MESSAGE_UPDATES_CHANNEL,
        isSilent: true,
      });
    }
  });
}

/** Waits for a message that is about to be shown: it may have been written before the reason to dismiss it. */
export function dismissWhere(isMeant: (data: unknown) => boolean, list: NotificationList): Promise<void> {
  return inTurn(async () => {
    for (const { id, data } of await list.shown()) if (isMeant(data)) await list.dismiss(id);
  });
}

export function sealedNotificationId(messageId: string): string {
  return `sealed-${messageId}`;
}

/** Newest first, since the phone cuts long ones at their end. Says who wrote, unless the title does. */
export function sealedBody(lines: readonly SealedLine[], title?: string | null): string {
  const hasSeveralSenders = new Set(lines.map(({ s }) => s)).size > 1;
  return lines
    .map(({ n, t }) => {
      const text = lines.length === 1 ? t : inOneLine(t);
      return n && (hasSeveralSenders || n !== title) ? `${n}: ${text}` : text;
    })
    .reverse()
    .join("\n");
}

interface About {
  to: unknown;
  /** Of the newest message. */
  seq: unknown;
  conversationId: string;
  isDiscreet: boolean;
  /** Of the notification: the chat's name, or the sender's. */
  title: string | null | undefined;
  /** Nothing can be written there. */
  isReadOnly: boolean;
  /** Also of those whose lines had to make room. */
  count: number;
}

function contentOf(lines: SealedLine[], about: About) {
  const { to, seq, conversationId, isDiscreet, isReadOnly, title, count } = about;
  const data = {
    ...(typeof to === "string" && { to }),
    ...(typeof seq === "number" && { seq }),
    ...{ conversationId, messageId: lines.at(-1)!.m, lines, count },
    ...(isDiscreet && { isDiscreet }),
    ...(isReadOnly && { isReadOnly }),
  };
  return {
    ...(count > 1 && { subtitle: t("{count} new messages", { count }) }),
    body: isDiscreet ? t(SEALED_FALLBACK) : sealedBody(lines, title),
    data,
    // Whoever may not read the chat on a locked phone may not write there either.
    ...(!isDiscreet && { category: isReadOnly ? READ_ONLY_CATEGORY : MESSAGE_CATEGORY }),
  } satisfies Partial<NotificationContent>;
}

function open(push: SealedPush, messages: PushedMessages): unknown {
  try {
    return messages.open(push);
  } catch {
    return null;
  }
}

function lineOf(
  { messageId, senderId, senderName = "", kind, seq }: SealedPush,
  content: unknown,
): SealedLine {
  const text = isJsonObject(content) ? clip(previewText(kind, content, t)) : t(SEALED_FALLBACK);
  return { m: messageId, s: senderId, n: senderName, t: text, q: seq };
}

/** What was read in the app may still be on show. Older messages than a read one are read as well. */
function unreadOf(data: unknown, readSeq: number) {
  const lines = linesOf(data);
  const unread = lines.filter(({ q }) => typeof q !== "number" || q > readSeq);
  return { lines: unread, count: unread.length < lines.length ? unread.length : countOf(data) };
}

/** Only what this app has written itself counts: anybody can put fields into a push. */
function linesOf(data: unknown): SealedLine[] {
  if (!isJsonObject(data) || !Array.isArray(data.lines)) return [];
  return data.lines.filter(
    (line): line is SealedLine =>
      isJsonObject(line) && [line.m, line.s, line.n, line.t].every((field) => typeof field === "string"),
  );
}

/** Null for notifications that hold no lines. */
function chatOf(data: unknown): string | null {
  const isMerged = isJsonObject(data) && Array.isArray(data.lines);
  return isMerged && typeof data.conversationId === "string" ? data.conversationId : null;
}

function countOf(data: unknown): number {
  const count = isJsonObject(data) ? data.count : null;
  return typeof count === "number" && count > 0 ? count : linesOf(data).length;
}

function withoutWords(line: SealedLine): SealedLine {
  return { ...line, n: "", t: t(SEALED_FALLBACK) };
}

function clip(text: string): string {
  const characters = [...text];
  return characters.length > MAX_LINE_CHARS ? characters.slice(0, MAX_LINE_CHARS).join("") : text;
}

function inOneLine(text: string): string {
  return text.replace(/\s*[\r\n\u2028\u2029]\s*/g, " ");
}
