/*
 * Connects the app's one `CallKeyExchange` with the rest: frames, changes in the call store and a
 * timer go in, and the id and emoji of each call's key come out in a store for the screens. The
 * key itself is not in that store and is read with `callKey`. `attachCallKeys` opens this for a
 * connection, and the function it returns takes everything back. Calls of links go past the
 * exchange, with keys that are installed directly.
 */
import { create } from "zustand";
import { plans, refreshEncryptionState } from "../../crypto/core";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { knownIdentity, peopleIn } from "../../crypto/keyRights";
import { toB64 } from "../../crypto/primitives";
import { e2eeSession } from "../../crypto/session";
import { isLinkCall } from "../../links/linkCallId";
import type { CallEncryption } from "../../model/callState";
import type { AttachedPhone } from "../../sync/connectionParts";
import type { SyncTransport } from "../../sync/dependencies";
import { maybeEngine } from "../../sync/engineInUse";
import { type Calls, useCallStore } from "../callStore";
import { CallKeyExchange } from "./CallKeyExchange";
import type { CallEmoji } from "./callEmoji";
import { type CallKey, keyEmoji } from "./callKey";
import { LINK_KEY_ID } from "./keySlots";

interface CallKeyState {
  /** As this device first saw it: later news can't turn encryption off, or on. */
  e2ee: CallEncryption | null;
  /**
   * What may be shown. The bytes of the key stay out of the store.
   */
  key: { keyId: string; emoji: CallEmoji[] } | null;
}

interface CallKeyStore {
  /** A connection brings keys. */
  attached: boolean;
  byCall: Readonly<Record<string, CallKeyState>>;
}

const TICK_MS = 4000;
const PLAN_FRESH_MS = 30_000;
/**
 * What `note` starts from when it first hears of a call, so either half can come first.
 */
const UNKNOWN: CallKeyState = { e2ee: null, key: null };

export const useCallKeyStore = create<CallKeyStore>()(() => ({ attached: false, byCall: {} }));

const linkKeys = new Map<string, CallKey>();
/**
 * The exchange is made once, before any connection. Its callbacks look here each time, so they
 * follow when a connection ends and another begins.
 */
let attached: { transport: SyncTransport; phone: Pick<AttachedPhone, "db" | "meId"> } | null = null;
let ticking: ReturnType<typeof setInterval> | null = null;

const exchange = new CallKeyExchange({
  me() {
    const session = e2eeSession();
    if (!session) return null;
    const { userId, deviceId, identity, device } = session;
    return { userId, deviceId, identity, agreement: device };
  },
  // A plan that is 10 seconds old is used as it is, one of 31 seconds is fetched again, and
  // `isFresh` fetches in any case. Null means that there is still no plan.
  async devices(conversationId, isFresh) {
    const known = plans.get(conversationId);
    if (isFresh || !known || Date.now() - known.at > PLAN_FRESH_MS)
      await refreshEncryptionState(conversationId);
    return plans.get(conversationId)?.devices ?? null;
  },
  identityKey(userId) {
    const session = e2eeSession();
    if (!session || !attached) return null;
    // One's own identity comes from the session, not from what was noted about others.
    if (userId === session.userId) return toB64(session.identity.publicKey);
    return knownIdentity(attached.phone.db, userId);
  },
  // Without a connection nobody counts as a member.
  isMember(conversationId, userId) {
    if (!attached) return false;
    const { db, meId } = attached.phone;
    return peopleIn(db, conversationId, meId).includes(userId);
  },
  // Without a connection the promise is rejected, so the exchange sees a failed request and not an
  // exception.
  send: (frame) => attached?.transport.request(frame) ?? Promise.reject(new Error("Not connected")),
  // A null key is passed on as null, which takes the old emoji off the screen.
  onChange(callId, key) {
    const shown = key && { keyId: key.keyId, emoji: keyEmoji(callId, key.key) };
    note(callId, { key: shown });
  },
  now: Date.now,
  serverNow: () => maybeEngine()?.serverNow() ?? Date.now(),
  log() {},
});

/** For each connection, until it ends. */
export function attachCallKeys(
  transport: SyncTransport,
  phone: Pick<AttachedPhone, "db" | "meId">,
): () => void {
  attached = { transport, phone };
  useCallKeyStore.setState({ attached: true });
  const detach = [
    transport.onFrame((frame) => {
      if (frame.type !== "call.key") return;
      void exchange.receive(frame.conversationId, frame.callId, frame.shares);
      // Keys can come before the call itself is known here. The timer then runs for what the
      // exchange holds.
      keepTicking();
    }),
    transport.onState((state) => {
      if (state === "open") void tick();
    }),
    useCallStore.subscribe((now, before) => {
      const isSame =
        now.byConversation === before.byConversation &&
        now.joinedConversationId === before.joinedConversationId;
      if (!isSame) syncCalls(now.byConversation);
    }),
    useE2eeStore.subscribe((now, before) => {
      if (now.status === "ready" && before.status !== "ready") void tick(); // what waited for this device's keys
    }),
  ];
  // Subscriptions report only changes, so calls that are already there are taken up by hand.
  syncCalls(useCallStore.getState().byConversation);
  return () => {
    // First of all, so that whatever the exchange still tries to send is rejected.
    attached = null;
    for (const stop of detach) stop();
    stopTicking();
    void exchange.reset();
    linkKeys.clear();
    useCallKeyStore.setState({ attached: false, byCall: {} });
  };
}

/**
 * A link's key comes first. The others are the exchange's, and null means that there is none yet.
 */
export function callKey(callId: string): CallKey | null {
  return linkKeys.get(callId) ?? exchange.current(callId);
}

/** The key of a link's call follows from the link: nobody hands it out. */
export function installLinkKey(callId: string, key: Uint8Array) {
  linkKeys.set(callId, { keyId: LINK_KEY_ID, epoch: 0, by: "", key });
  note(callId, {
    e2ee: { on: true, waitingFor: [] },
    key: { keyId: LINK_KEY_ID, emoji: keyEmoji(callId, key) },
  });
}

export function forgetLinkKey(callId: string) {
  linkKeys.delete(callId);
  forget(callId);
}

/**
 * Hands each call to the exchange with the encryption noted at first sight. If a call was first
 * seen with `on: true` and later arrives without `e2ee`, the exchange still gets `on: true`.
 */
function syncCalls(calls: Calls) {
  if (calls.size > 0) keepTicking();
  const { joinedConversationId } = useCallStore.getState();
  for (const call of calls.values()) {
    const { callId, conversationId } = call;
    if (isLinkCall(conversationId)) continue;
    const known = useCallKeyStore.getState().byCall[callId];
    if (!known) note(callId, { e2ee: call.e2ee ?? null });
    const e2ee = (known ? known.e2ee : call.e2ee) ?? undefined;
    void exchange.update({ ...call, e2ee }, conversationId === joinedConversationId);
  }
}

/**
 * An entry goes only when its call is over and its key is gone too, so the emoji stay for as long
 * as `callKey` has an answer. A link's entry waits for `forgetLinkKey`.
 */
function tick(): Promise<void> {
  const live = new Set([...useCallStore.getState().byConversation.values()].map(({ callId }) => callId));
  for (const callId of Object.keys(useCallKeyStore.getState().byCall)) {
    if (!live.has(callId) && !callKey(callId)) forget(callId);
  }
  return exchange.tick(live);
}

/**
 * Can be called at any time, as there is never more than one timer. It stops by itself at the
 * first tick with no calls and nothing in the exchange.
 */
function keepTicking() {
  ticking ??= setInterval(() => {
    if (useCallStore.getState().byConversation.size > 0 || exchange.size > 0) void tick();
    else stopTicking();
  }, TICK_MS);
}

function stopTicking() {
  if (ticking) clearInterval(ticking);
  ticking = null;
}

/**
 * Changes only the fields in `news`: a new key leaves `e2ee` as it was.
 */
function note(callId: string, news: Partial<CallKeyState>) {
  useCallKeyStore.setState(({ byCall }) => ({
    byCall: { ...byCall, [callId]: { ...(byCall[callId] ?? UNKNOWN), ...news } },
  }));
}

function forget(callId: string) {
  useCallKeyStore.setState(({ byCall }) => {
    const { [callId]: _, ...others } = byCall;
    return { byCall: others };
  });
}
