import { create, type StateCreator } from "zustand";
import { isLinkCall } from "../links/linkCallId";
import type { CallState } from "../model/callState";
import { ringIdOf } from "../model/ringId";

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
  setJoined(conversationId: string | null): void;
  setAnswering(callId: string | null): void;
  dismiss(ringId: string): void;
  reset(): void;
}

const NOTHING: Held = {
  byConversation: new Map(),
  joinedConversationId: null,
  joinedAt: 0,
  dismissed: new Set(),
  busyEnd: null,
  answering: null,
};

const callStore: StateCreator<CallStore> = (set) => ({
  ...NOTHING,
  snapshots: 0,

  apply(call) {
    set((state) => {
      const { conversationId, callId, busy } = call;
      const byConversation = new Map(state.byConversation);
      if (call.state !== "ended") return { byConversation: byConversation.set(conversationId, call) };

      const known = byConversation.get(conversationId);
      if (known && known.callId !== callId) return state; // late news of the call before
      byConversation.delete(conversationId);
      if (state.joinedConversationId !== conversationId) return { byConversation };
      const busyEnd = busy?.length ? { conversationId, at: Date.now() } : state.busyEnd;
      return { byConversation, joinedConversationId: null, busyEnd };
    });
  },

  replaceAll(calls) {
    set(({ byConversation, joinedConversationId, joinedAt, snapshots }) => {
      // The service knows nothing of links' calls.
      const next = new Map([...byConversation].filter(([id]) => isLinkCall(id)));
      for (const call of calls) if (call.state !== "ended") next.set(call.conversationId, call);
      const isNamed = calls.some(({ conversationId }) => conversationId === joinedConversationId);
      const mayStillCome = !isNamed && Date.now() - joinedAt < JOIN_GRACE_MS;
      const staysJoined = joinedConversationId !== null && (next.has(joinedConversationId) || mayStillCome);
      return {
        byConversation: next,
        joinedConversationId: staysJoined ? joinedConversationId : null,
        snapshots: snapshots + 1,
      };
    });
  },

  setJoined: (joinedConversationId) =>
    set({ joinedConversationId, joinedAt: joinedConversationId === null ? 0 : Date.now() }),
  setAnswering: (answering) => set({ answering }),
  dismiss: (ringId) => set(({ dismissed }) => ({ dismissed: new Set(dismissed).add(ringId) })),
  reset: () => set({ ...NOTHING, byConversation: new Map() }),
});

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
 * Whether the service has taken this person out of the joined call, as after half a minute without a network. It may
 * even be another call by now, which nobody has answered here.
 */
export function isTakenOut(held: Held, news: readonly CallState[], meId: string): boolean {
  const call = selectJoined(held);
  const now = news.find(({ conversationId }) => conversationId === call?.conversationId);
  if (!call || !now || now.state === "ended") return false;
  return call.participants.includes(meId) && !now.participants.includes(meId);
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
