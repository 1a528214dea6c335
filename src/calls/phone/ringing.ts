import { t } from "../../foundation/i18n";
import { callNotices } from "../../platform/callNotices";
import type { IncomingRing } from "./IncomingRing";
import { ringUntil } from "./ringUntil";

/** Rings that were shown: one that was swiped away, or comes twice, is not to start over. */
const begun = new Set<string>();

/** Rings through a notification, where the phone's own call screen can't. `userId` is who is called. Answers whether it does. */
export async function ringIncoming(
  ring: IncomingRing,
  rungAt: string | undefined,
  userId: string,
): Promise<boolean> {
  const { callId, ringId = callId, conversationId, kind } = ring;
  if (!callNotices) return false;
  if (begun.has(ringId)) return true;
  begun.add(ringId);
  const now = Date.now();
  const rings = await callNotices.ring(callId, {
    title: callerOf(ring),
    text: kind === "video" ? t("Incoming video call") : t("Incoming voice call"),
    ...{ answer: t("Accept"), decline: t("Decline") },
    data: { callId, ringId, conversationId, kind, to: userId },
    forMs: ringUntil(rungAt, now) - now,
  });
  if (!rings) begun.delete(ringId);
  return rings;
}

export async function stopRinging(callId: string) {
  await callNotices?.stopRinging(callId).catch(() => {}); // it ends by itself
}

/** Ids of calls. */
export async function ringingNow(): Promise<string[]> {
  return callNotices?.ringing().catch(() => []) ?? [];
}

/** The app is in front and rings itself. Left again, the phone may go on. */
export async function stopAllRinging() {
  begun.clear();
  await Promise.all((await ringingNow()).map(stopRinging));
}

export function callerOf({ callerName, conversationName }: IncomingRing): string {
  return conversationName ? `${callerName} · ${conversationName}` : callerName;
}
