import { useAuthStore } from "../../auth/authStore";
import { ringsIn } from "../../db/chatNotifications";
import { db } from "../../db/connection";
import { usePrefsStore } from "../../foundation/prefs";
import type { CallState } from "../../model/callState";
import { LIMITS } from "../../model/limits";
import { appState } from "../../platform/appState";
import { appActive } from "../../sync/backgroundPolicy";
import { isConnected } from "../../sync/connection";
import { oneAtATime } from "../../ui/prompts";
import { confirmRing } from "../callActions";
import { type Calls, incomingCalls, myRing, selectOngoing, useCallStore } from "../callStore";
import { nextReturn } from "./appIsOpen";
import { nativeCalls } from "./nativeCallsInUse";
import { ringFor } from "./ringFor";
import { ringIncoming, ringingNow, stopAllRinging, stopRinging } from "./ringing";
import { planFromStates, ringsToStop } from "./ringPlan";

/** Keeps what the phone shows outside of the app in step with calls, for one account. Answers how to end that. */
export function bindNativeCalls(): () => void {
  void setUp();
  const stops = [
    appState.onChange((phase) => {
      if (phase === "active") {
        void nativeCalls.setup();
        void stopAllRinging();
      }
      if (phase === "background") handOffRing();
    }),
    useCallStore.subscribe((now, before) => {
      if (now.byConversation === before.byConversation) return;
      follow(before.byConversation, now.byConversation, now.snapshots !== before.snapshots);
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** Whether calls can ring like phone calls now. */
export async function askForNativeCalls(): Promise<boolean> {
  const answer = await oneAtATime(() => nativeCalls.ask());
  if (answer !== "settings") return answer === "usable";
  await nextReturn();
  return nativeCalls.setup();
}

/** Each account is asked once. */
async function setUp() {
  const { callsAsked, set } = usePrefsStore.getState();
  if (callsAsked || !nativeCalls.exists) return void (await nativeCalls.setup());
  set({ callsAsked: true });
  await oneAtATime(() => nativeCalls.ask());
}

function follow(before: Calls, now: Calls, snapshot: boolean) {
  const meId = myId();
  const { joinedConversationId, dismissed } = useCallStore.getState();
  const calls = [...now.values()];
  for (const step of planFromStates(before, now, { meId, joinedConversationId, appActive: appActive() })) {
    if (step.type === "active") nativeCalls.reportActive(step.callId);
    if (step.type === "incoming" && ringsHere(step.call)) void ringOnPhone(step.call);
    if (step.type !== "ended") continue;
    nativeCalls.reportEnded(step.callId, step.reason);
    void stopRinging(step.callId);
  }
  if (!meId) return;
  for (const call of joinedConversationId === null ? calls : []) {
    const { callId, conversationId } = call;
    const ringId = myRing(call, meId);
    const rings = call.ringing.includes(meId) && !dismissed.has(ringId) && ringsHere(call);
    if (rings) void confirmRing({ callId, conversationId, ringId });
  }
  nativeCalls.endNotRinging(calls, { meId, snapshot });
  void stopOthers(calls, { meId, snapshot });
}

async function stopOthers(calls: CallState[], { meId, snapshot }: { meId: string; snapshot: boolean }) {
  // Opened by its icon while the phone rings.
  if (appActive()) return stopAllRinging();
  for (const callId of ringsToStop(await ringingNow(), calls, { meId, snapshot })) await stopRinging(callId);
}

/** The app rang itself until now. */
function handOffRing() {
  const meId = myId();
  if (!meId || !isConnected()) return;
  const rings = (call: CallState) => {
    const until = Date.parse(call.rungAt?.[meId] ?? call.startedAt) + LIMITS.CALL_RING_TIMEOUT_MS;
    return until > Date.now() && ringsHere(call);
  };
  const call = incomingCalls(useCallStore.getState(), meId).find(rings);
  if (call && call.callId !== useCallStore.getState().answering) void ringOnPhone(call);
}

async function ringOnPhone(call: CallState) {
  const meId = myId();
  const { ring, rungAt } = ringFor(db, call, meId);
  const canShow = await nativeCalls.setup();
  if (!stillRings(call, meId)) return;
  if (canShow) return nativeCalls.reportIncoming(ring, rungAt);
  await ringIncoming(ring, rungAt, meId);
  if (!stillRings(call, meId)) await stopRinging(call.callId);
}

/** All of this takes a moment, in which the ring can end or the person come back. */
function stillRings({ callId, conversationId }: CallState, meId: string): boolean {
  const store = useCallStore.getState();
  const call = selectOngoing(conversationId)(store);
  if (appActive() || store.joinedConversationId !== null || call?.callId !== callId) return false;
  return call.ringing.includes(meId) && !store.dismissed.has(myRing(call, meId));
}

function ringsHere({ conversationId }: CallState): boolean {
  return ringsIn(db, conversationId, useAuthStore.getState().me?.ringInMutedChats ?? false);
}

function myId(): string {
  return useAuthStore.getState().me?.id ?? "";
}
