import { type AgreedCall, JUST_A_CALL } from "../agreedCall";
import type { Calls } from "../callStore";

/** The call that this phone is in, from joining it until its last page is gone. */
export interface CallSession {
  conversationId: string;
  /** With the chat it tells one session from the next. */
  joinedAt: number;
  agreed: AgreedCall;
  phase: "live" | "ended" | "failed";
  /** The call was there once. Before, it may only not have arrived. */
  seen: boolean;
  /** Why it failed, for people. */
  error: string | null;
}

/** A call that ended because others were busy. */
export type BusyEnd = { conversationId: string; at: number } | null;

interface StoreEvent {
  type: "store";
  joined: string | null;
  joinedAt: number;
  agreed: AgreedCall | null;
  calls: Calls;
  busyEnd: BusyEnd;
}

export type SessionEvent =
  StoreEvent | { type: "ended" } | { type: "failed"; error: string } | { type: "dismissed" };

/** The same record when nothing changes. */
export function nextSession(session: CallSession | null, event: SessionEvent): CallSession | null {
  switch (event.type) {
    case "store":
      return session?.phase === "live" ? goOn(session, event) : begin(session, event);
    case "ended":
      return session?.phase === "live" ? { ...session, phase: "ended" } : session;
    case "failed":
      return session?.phase === "live" ? { ...session, phase: "failed", error: event.error } : session;
    case "dismissed":
      return null;
  }
}

export function wasBusy({ conversationId, joinedAt }: CallSession, busyEnd: BusyEnd): boolean {
  return busyEnd?.conversationId === conversationId && busyEnd.at >= joinedAt;
}

function goOn(session: CallSession, event: StoreEvent): CallSession | null {
  const { joined, calls, busyEnd } = event;
  const agreed = event.agreed ?? session.agreed;
  if (joined !== null && joined !== session.conversationId) return sessionOf(joined, event);

  const isPresent = isThere(session.conversationId, agreed, calls);
  const seen = session.seen || isPresent;
  const ended: CallSession = { ...session, seen: true, phase: "ended" };
  if (joined !== null) {
    if (!isPresent && seen) return ended;
    return seen === session.seen && agreed === session.agreed ? session : { ...session, seen, agreed };
  }
  if (wasBusy(session, busyEnd)) return ended;
  // Hung up here: nobody needs to be told.
  return !isPresent && seen ? ended : null;
}

function begin(session: CallSession | null, event: StoreEvent): CallSession | null {
  const { joined, joinedAt } = event;
  const isSame = session?.conversationId === joined && session?.joinedAt === joinedAt;
  return joined === null || isSame ? session : sessionOf(joined, event);
}

function sessionOf(conversationId: string, event: StoreEvent): CallSession {
  const { joinedAt, agreed, calls } = event;
  return {
    ...{ conversationId, joinedAt, agreed: agreed ?? JUST_A_CALL },
    ...{ phase: "live", seen: isThere(conversationId, agreed, calls), error: null },
  };
}

/** What else goes on in its chat may be the call before, which is just ending. */
function isThere(conversationId: string, agreed: AgreedCall | null, calls: Calls): boolean {
  const call = calls.get(conversationId);
  return call !== undefined && call.callId === agreed?.callId;
}
