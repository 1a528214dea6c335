import { t } from "../../foundation/i18n";
import { isJsonObject } from "../../model/json";
import type { EndReason } from "../../platform/callScreenContract";
import type { IncomingRing } from "./IncomingRing";
import type { NativeCalls } from "./NativeCalls";
import { callerOf } from "./ringing";

export type RingPush = IncomingRing & { type: "call"; startedAt?: string; rungAt?: string };
type RingOverPush = { type: "call.end"; callId: string; conversationId: string; reason?: string };
export type CallPush = RingPush | RingOverPush;

const REASONS: Record<string, EndReason> = {
  answered: "answeredElsewhere",
  rejected: "declinedElsewhere",
  missed: "unanswered",
};

/** What the service pushes about calls. Null for everything else. */
export function callPushOf(fields: unknown): CallPush | null {
  if (!isJsonObject(fields)) return null;
  const { type, callId, conversationId, kind, callerName, conversationName, reason } = fields;
  if (!isText(callId) || !isText(conversationId)) return null;
  if (type === "call.end") return { type, callId, conversationId, ...(isText(reason) && { reason }) };
  if (type !== "call") return null;
  const times = ["ringId", "startedAt", "rungAt"].filter((name) => isText(fields[name]));
  return {
    ...{ type, callId, conversationId, kind: kind === "video" ? "video" : "voice" },
    callerName: isText(callerName) && callerName ? callerName : t("Someone"),
    conversationName: isText(conversationName) ? conversationName : null,
    ...Object.fromEntries(times.map((name) => [name, fields[name]])),
  };
}

interface Ways {
  native: Pick<NativeCalls, "setup" | "reportIncoming" | "reportRingOver">;
  ring(ring: IncomingRing, rungAt: string | undefined): Promise<boolean>;
  notify(id: string, title: string, text: string): Promise<void>;
  dismiss(callId: string): Promise<void>;
}

/** Rings by the best way that this phone has, or ends that. */
export async function handleCallPush(
  push: CallPush,
  { native, ring, notify, dismiss }: Ways,
): Promise<"stopped" | "rang" | "notified"> {
  if (push.type === "call.end") {
    native.reportRingOver(push.callId, REASONS[push.reason ?? ""] ?? "remote");
    await dismiss(push.callId);
    return "stopped";
  }
  const { type: _, startedAt, rungAt = startedAt, ...incoming } = push;
  if (await native.setup()) {
    native.reportIncoming(incoming, rungAt);
    return "rang";
  }
  if (await ring(incoming, rungAt)) return "rang";
  const { callId, kind, callerName, conversationName } = incoming;
  const title = kind === "video" ? t("Incoming video call") : t("Incoming voice call");
  const text = conversationName ? callerOf(incoming) : t("{callerName} is calling…", { callerName });
  await notify(callId, title, text);
  return "notified";
}

function isText(value: unknown): value is string {
  return typeof value === "string";
}
