import { isEnvelope } from "../crypto/senderKeys";
import type { SendMessageInput } from "../model/clientFrames";
import type { CallKind } from "../model/enumerations";
import { isJsonObject } from "../model/json";
import type { NotificationResponse } from "../platform/notificationContract";
import type { SyncEngine } from "../sync/engine";
import { ACTION_READ, ACTION_REPLY } from "./kinds";
import { accountOf, fieldsOf } from "./pushData";
import type { RecentNames } from "./recentNames";
import { replyId } from "./replyId";

export interface ResponseDeps {
  /** Null while none runs. */
  engine: Pick<SyncEngine, "state" | "sendMessage" | "markRead"> | null;
  /** Who is signed in here, read anew for each response. */
  signIn(): Promise<{ userId: string; deviceId: string; token: string } | null>;
  /** Over REST: the socket is closed in the background. */
  post(path: string, body: object, token: string): Promise<unknown>;
  /** Unchanged where the chat isn't sealed. */
  seal(reply: SendMessageInput): Promise<SendMessageInput>;
  dismiss(notificationId: string): Promise<void>;
  /** What was carried out, also by an earlier run of the app. */
  handled: RecentNames;
  notifyFailed(conversationId: string, to: string | null, text: string): Promise<void>;
}

type Outcome = "opened" | "ignored" | "replied" | "read" | "failed";

/** The system hands the same response to the background task and to the running app. */
const underWay = new Set<string>();

/** Answers to a notification and marks its chat as read. Taps are left to the caller. */
export async function handleNotificationResponse(
  response: NotificationResponse,
  deps: ResponseDeps,
): Promise<Outcome> {
  if (!isActionResponse(response)) return "opened";
  const data = responseData(response);
  const target = targetOf(data);
  const key = responseKey(response);
  if (!target || underWay.has(key) || deps.handled.has(key)) return "ignored";

  // Nothing may wait before this line.
  underWay.add(key);
  const isReply = response.actionIdentifier === ACTION_REPLY;
  const outcome = await (isReply ? reply(response, deps) : read(response, deps));
  // Whoever wants can press the button once more. An answer that failed was given back instead.
  if (outcome === "ignored" || (outcome === "failed" && !isReply)) underWay.delete(key);
  else deps.handled.add(key);
  return outcome;
}

export function isActionResponse({ actionIdentifier }: NotificationResponse): boolean {
  return actionIdentifier === ACTION_REPLY || actionIdentifier === ACTION_READ;
}

export function responseKey({ notification, actionIdentifier }: NotificationResponse): string {
  return `${notification.request.identifier}:${actionIdentifier}`;
}

export function responseData({ notification }: NotificationResponse): unknown {
  const { content } = notification.request;
  return fieldsOf(content.data ?? { dataString: content.dataString });
}

export function targetOf(data: unknown): { conversationId: string; seq?: number } | null {
  const { conversationId, seq } = fieldsOf(data) ?? {};
  if (typeof conversationId !== "string") return null;
  return { conversationId, ...(typeof seq === "number" && { seq }) };
}

/** Whom to call back, and how. */
export function missedCallOf(data: unknown): { conversationId: string; kind: CallKind } | null {
  const target = targetOf(data);
  const kind = fieldsOf(data)?.kind === "video" ? "video" : "voice";
  return target && { conversationId: target.conversationId, kind };
}

async function reply(response: NotificationResponse, deps: ResponseDeps): Promise<Outcome> {
  const text = response.userText?.trim();
  if (!text) return "ignored";
  const data = responseData(response);
  const { conversationId, seq } = targetOf(data)!;
  const { identifier } = response.notification.request;
  const content = { type: "text", text };
  try {
    const me = await accountFor(data, deps);
    if (deps.engine?.state === "synced") {
      deps.engine.sendMessage({ conversationId, kind: "text", content });
      deps.engine.markRead(conversationId);
    } else {
      const id = replyId(me.deviceId, responseKey(response));
      const clientTs = new Date().toISOString();
      const sealed = await deps.seal({ id, conversationId, kind: "text", content, clientTs });
      if (isFromSealedChat(data) && !isEnvelope(sealed.content)) {
        throw new Error("An answer to a sealed message must be sealed");
      }
      const { conversationId: _, ...message } = sealed;
      await deps.post(`/conversations/${conversationId}/messages`, message, me.token);
      if (seq !== undefined) {
        await deps.post(`/conversations/${conversationId}/read`, { seq }, me.token).catch(() => {});
      }
    }
  } catch {
    await deps.dismiss(identifier).catch(() => {});
    await deps.notifyFailed(conversationId, accountOf(data), text).catch(() => {});
    return "failed";
  }
  await deps.dismiss(identifier).catch(() => {});
  return "replied";
}

async function read(response: NotificationResponse, deps: ResponseDeps): Promise<Outcome> {
  const data = responseData(response);
  const { conversationId, seq } = targetOf(data)!;
  try {
    const me = await accountFor(data, deps);
    if (deps.engine?.state === "synced") deps.engine.markRead(conversationId);
    else if (seq === undefined) return "ignored";
    else await deps.post(`/conversations/${conversationId}/read`, { seq }, me.token);
  } catch {
    return "failed";
  }
  await deps.dismiss(response.notification.request.identifier).catch(() => {});
  return "read";
}

/** Both people of a chat can have their accounts on one phone: nothing may go out under the wrong name. */
async function accountFor(data: unknown, { signIn }: ResponseDeps) {
  const me = await signIn();
  const to = accountOf(data);
  if (!me || (to !== null && to !== me.userId)) throw new Error("The notification is for another account");
  return me;
}

/** Its notification was made here, from an envelope. The service could claim that the chat is none by now. */
function isFromSealedChat(data: unknown): boolean {
  return isJsonObject(data) && Array.isArray(data.lines);
}
