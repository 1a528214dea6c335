import { create, type StateCreator } from "zustand";
import { isLinkCall } from "../links/linkCallId";
import type { CallState } from "../model/callState";
import { ringIdOf } from "../model/ringId";
import { type AgreedCall, JUST_A_CALL, withFirstNews } from "./agreedCall";

/** A snapshot that was built before may not have the call yet that this phone has just joined. */
const JOIN_GRACE_MS = 15_000;

/** Each map is a new one after every report on calls, and the same after everything else. */
export type Calls = ReadonlyMap<string, CallState>;

interface Held {
  /** The call of each chat, none that is over. Calls of links stand under the names of `linkCallId`. */
  byConversation: Calls;
  /** The chat whose call this phone has joined, or is joining. */
  joinedConversationId: string | null;
  /** 0 without one. */
  joinedAt: number;
  /** What the person wanted of that call. */
  agreed: AgreedCall | null;
  /** Rings that were turned down here. */
  dismissed: ReadonlySet<string>;
  /** The last joined call that ended because others were busy. */
  busyEnd: { conversationId: string; at: number } | null;
  /** The call whose answer waits for a question of the phone. */
  answering: string | null;
}

interface CallStore extends Held {
  /** How many snapshots have come. */
  snapshots: number;
  apply(call: CallState): void;
  replaceAll(calls: readonly CallState[]): void;
  setJoined(conversationId: string | null, agreed?: AgreedCall): void;
  /** First news of the joined call. */
  noteFirstNews(news: readonly CallState[], meId: string): void;
  setAnswering(callId: string | null): void;
  dismiss(ringId: string): void;
  reset(): void;
}

const NOTHING: Held = {
  byConversation: new Map(),
  joinedConversationId: null,
  joinedAt: 0,
  agreed: null,
  dismissed: new Set(),
  busyEnd: null,
  answering: null,
};

const callStore: StateCreator<CallStore> = (set, get) => ({
  ...NOTHING,
  snapshots: 0,

  apply(call) {
    set((state) => {
      const { conversationId, callId, busy } = call;
      const byConversation = new Map(state.byConversation);
      if (call.state !== "ended") {
        return { byConversation: byConversation.set(conversationId, asFirstTold(call, byConversation)) };
      }

      const known = byConversation.get(conversationId);
      if (known && known.callId !== callId) return state; // late news of the call before
      byConversation.delete(conversationId);
      const isJoined = state.joinedConversationId === conversationId;
      // One that begins here has no name yet, so that what was known before is none of it.
      const isOther = state.agreed?.callId ? state.agreed.callId !== callId : known !== undefined;
      if (!isJoined || isOther) return { byConversation };
      const busyEnd = busy?.length ? { conversationId, at: Date.now() } : state.busyEnd;
      return { byConversation, joinedConversationId: null, agreed: null, busyEnd };
    });
  },

  replaceAll(calls) {
    set(({ byConversation, joinedConversationId, joinedAt, agreed, snapshots }) => {
      // The service knows nothing of links' calls.
      const next = new Map([...byConversation].filter(([id]) => isLinkCall(id)));
      for (const call of calls) {
        if (call.state !== "ended") next.set(call.conversationId, asFirstTold(call, byConversation));
      }
      const isNamed = calls.some(({ conversationId }) => conversationId === joinedConversationId);
      const mayStillCome = !isNamed && Date.now() - joinedAt < JOIN_GRACE_MS;
      const staysJoined = joinedConversationId !== null && (next.has(joinedConversationId) || mayStillCome);
      return {
        byConversation: next,
        joinedConversationId: staysJoined ? joinedConversationId : null,
        agreed: staysJoined ? agreed : null,
        snapshots: snapshots + 1,
      };
    });
  },

  setJoined: (joinedConversationId, agreed = JUST_A_CALL) =>
    set(
      joinedConversationId === null
        ? { joinedConversationId, joinedAt: 0, agreed: null }
        : { joinedConversationId, joinedAt: Date.now(), agreed },
    ),
  noteFirstNews(news, meId) {
    const { joinedConversationId, agreed } = get();
    const call = news.find(({ conversationId }) => conversationId === joinedConversationId);
    const next = agreed && call && call.state !== "ended" ? withFirstNews(agreed, call, meId) : agreed;
    if (next !== agreed) set({ agreed: next });
  },
  setAnswering: (answering) => set({ answering }),
  dismiss: (ringId) => set(({ dismissed }) => ({ dismissed: new Set(dismissed).add(ringId) })),
  reset: () => set({ ...NOTHING, byConversation: new Map() }),
});

/** What rings as a voice call stays one: whoever is just accepting it would be filmed. */
function asFirstTold(call: CallState, known: Calls): CallState {
  const before = known.get(call.conversationId);
  return before?.callId === call.callId ? { ...call, kind: before.kind } : call;
}

/** All that this phone knows of calls. It starts empty at each launch, and again for each connection. */
export const useCallStore = create(callStore);

/** For tests with several phones. */
export const createCallStore = () => create(callStore);

type CallsHeld = Pick<Held, "byConversation">;

export function myRing({ callId, startedAt, rungAt }: CallState, userId: string): string {
  return ringIdOf(callId, startedAt, rungAt?.[userId]);
}

export function ringsMe({ byConversation }: CallsHeld, userId: string): boolean {
  return [...byConversation.values()].some(({ ringing }) => ringing.includes(userId));
}

export const selectOngoing =
  (conversationId: string) =>
  ({ byConversation }: CallsHeld): CallState | null =>
    byConversation.get(conversationId) ?? null;

export function selectJoined({ byConversation, joinedConversationId }: Held): CallState | null {
  return (joinedConversationId !== null && byConversation.get(joinedConversationId)) || null;
}

/**
 * Whether this person is out of the joined call, as after half a minute without a network. Another call in its chat
 * is none that they have agreed to.
 */
export function isTakenOut(held: Held, news: readonly CallState[], meId: string): boolean {
  const now = news.find(({ conversationId }) => conversationId === held.joinedConversationId);
  if (!now || now.state === "ended") return false;
  if (held.agreed?.callId && held.agreed.callId !== now.callId) return true;
  const wasIn = selectJoined(held)?.participants.includes(meId) ?? false;
  return wasIn && !now.participants.includes(meId);
}

/** The calls that ring here now; none while this phone is in one. */
export function incomingCalls(
  { byConversation, joinedConversationId, dismissed }: Held,
  meId: string,
): CallState[] {
  if (joinedConversationId !== null) return [];
  const rings = (call: CallState) => call.ringing.includes(meId) && !dismissed.has(myRing(call, meId));
  return [...byConversation.values()].filter(rings);
}

export function callIn(conversationId: string): CallState | null {
  return selectOngoing(conversationId)(useCallStore.getState());
}
