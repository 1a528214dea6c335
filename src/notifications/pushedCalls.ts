import { confirmRing } from "../calls/callActions";
import { useCallStore } from "../calls/callStore";
import { answerFromPhone } from "../calls/phone/answerFromPhone";
import { whenInFront } from "../calls/phone/appIsOpen";
import { type CallPush, callPushOf, handleCallPush } from "../calls/phone/callPushes";
import { declineFromRing } from "../calls/phone/declineFromRing";
import { endedRings } from "../calls/phone/endedRings";
import { nativeCalls } from "../calls/phone/nativeCallsInUse";
import { discreet } from "../calls/phone/ringFor";
import { ringIncoming, stopRinging } from "../calls/phone/ringing";
import { db } from "../db/connection";
import { t } from "../foundation/i18n";
import type { RingButton } from "../platform/callNoticeContract";
import { notifications } from "../platform/notifications";
import { appActive } from "../sync/backgroundPolicy";
import { isConnected } from "../sync/connection";
import { accountsHere, ownSignIn } from "./accounts";
import { CALLS_CHANNEL } from "./kinds";
import { accountOf, fieldsOf } from "./pushData";

type Outcome = "ignored" | "stopped" | "rang" | "notified";

/** A call that rings this person, or no longer does. */
export async function runCallPush(data: unknown): Promise<Outcome> {
  const push = callPushOf(fieldsOf(data));
  if (!push) return "ignored";
  const to = accountOf(data);
  const signIn = await ownSignIn();
  if (signIn.state !== "present" || (to !== null && to !== signIn.me.id)) return showForOther(push, to);

  const ended = endedRings(db);
  if (push.type === "call.end") ended.note(push.callId);
  const isOver = () => push.type === "call" && ended.isOver(push);
  // What the connection tells is newer.
  if (isOver() || (push.type === "call" && isConnected() && (appActive() || knownCall(push.callId)))) {
    await nativeCalls.whenQuiet(push.callId); // without a network, nobody else would end what rings already
    return "ignored";
  }
  const outcome = await handleCallPush(push.type === "call" ? discreet(db, push) : push, {
    native: nativeCalls,
    ring: (ring, rungAt) => ringIncoming(ring, rungAt, signIn.me.id),
    notify: (id, title, body) => notify(push, { id, title, body, to: signIn.me.id }),
    dismiss,
  });
  if (push.type === "call.end") return outcome;
  if (isOver()) {
    // It ended while this phone got ready to ring.
    nativeCalls.reportRingOver(push.callId, "remote");
    await dismiss(push.callId);
  } else {
    await confirmRing(push);
  }
  await nativeCalls.whenQuiet(push.callId);
  return outcome;
}

/** Pressed on the notification that rings, with or without a running app. */
export async function onRingButton(button: RingButton, data: unknown) {
  const { callId, ringId, conversationId, kind, to } = fieldsOf(data) ?? {};
  if (typeof conversationId !== "string" || typeof ringId !== "string") return;
  const signIn = await ownSignIn();
  // The phone has changed accounts since it began to ring.
  if (signIn.state !== "present" || signIn.me.id !== to) return;
  if (button === "decline") return declineFromRing(conversationId, ringId);
  await whenInFront();
  const isWanted = () => !useCallStore.getState().dismissed.has(ringId);
  await answerFromPhone(conversationId, kind === "video" ? "video" : "voice", String(callId), isWanted);
}

/** Only in its own account can it be answered, so this doesn't ring. A tap leads there. */
async function showForOther(push: CallPush, to: string | null): Promise<Outcome> {
  if (push.type === "call.end") {
    await notifications.dismiss(push.callId);
    return "stopped";
  }
  const account = (await accountsHere())?.find(({ id }) => id === to);
  if (!account) return "ignored";
  const title = push.kind === "video" ? t("Incoming video call") : t("Incoming voice call");
  await notify(push, { id: push.callId, title, body: `@${account.username}`, to: account.id });
  return "notified";
}

function notify(
  { conversationId, callId }: CallPush,
  { id, title, body, to }: { id: string; title: string; body: string; to: string },
) {
  const data = { type: "call", conversationId, callId, to };
  return notifications.show(id, { title, body, data, channel: CALLS_CHANNEL });
}

async function dismiss(callId: string) {
  await stopRinging(callId);
  await notifications.dismiss(callId);
}

function knownCall(callId: string): boolean {
  return [...useCallStore.getState().byConversation.values()].some((call) => call.callId === callId);
}
