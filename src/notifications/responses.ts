import { t } from "../foundation/i18n";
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
  engine: Pick<SyncEngine, "state" | "markRead"> | null;
  /** Who is signed in here, read anew for each response. */
  signIn(): Promise<{ userId: string; deviceId: string; token: string } | null>;
  /** Over REST: the socket is closed in the background. */
  post(path: string, body: object, token: string): Promise<unknown>;
  /** Fails when it may not go, or is refused. Once queued it arrives some day, whatever becomes of this run. */
  send(answer: Answer): Promise<void>;
  dismiss(notificationId: string): Promise<void>;
  /** What was carried out, also by an earlier run of the app. */
  handled: RecentNames;
  notifyFailed(conversationId: string, to: string | null, text: string, error: unknown): Promise<void>;
}

export interface Answer {
  /** The same for the same answer: it is sent once, however often the system hands it over. */
  id: string;
  userId: string;
  conversationId: string;
  text: string;
  /** What it answers came in an envelope. */
  isToSealed: boolean;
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

/** Whom to call back, and how: nobody is filmed who has read of a voice call. */
export function missedCallOf(
  response: NotificationResponse,
): { conversationId: string; kind: CallKind } | null {
  const data = responseData(response);
  const target = targetOf(data);
  const hasReadVideo = response.notification.request.content.body === t("Missed video call");
  const kind = fieldsOf(data)?.kind === "video" && hasReadVideo ? "video" : "voice";
  return target && { conversationId: target.conversationId, kind };
}

async function reply(response: NotificationResponse, deps: ResponseDeps): Promise<Outcome> {
  const text = response.userText?.trim();
  if (!text) return "ignored";
  const data = responseData(response);
  const { conversationId, seq } = targetOf(data)!;
  const { identifier } = response.notification.request;
  try {
    const { userId, deviceId, token } = await accountFor(data, deps);
    const id = replyId(deviceId, responseKey(response));
    await deps.send({ id, userId, conversationId, text, isToSealed: isFromSealedChat(data) });
    if (deps.engine?.state === "synced") deps.engine.markRead(conversationId);
    else if (seq !== undefined) {
      await deps.post(`/conversations/${conversationId}/read`, { seq }, token).catch(() => {});
    }
  } catch (error) {
    await deps.dismiss(identifier).catch(() => {});
    await deps.notifyFailed(conversationId, accountOf(data), text, error).catch(() => {});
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
