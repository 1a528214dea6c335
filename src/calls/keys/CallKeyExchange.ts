import type { MemberDevice } from "../../crypto/keyRights";
import type { KeyPair } from "../../crypto/primitives";
import { errorText } from "../../foundation/errorText";
import type { CallState } from "../../model/callState";
import type { CallKeyShare, ClientFrame } from "../../model/clientFrames";
import {
  type CallKey,
  currentKey,
  keyKeeper,
  keySlot,
  newCallKey,
  openCallKey,
  sealCallKey,
} from "./callKey";

interface CallKeyDependencies {
  /** Null while this device has no keys: then nothing is opened, made, passed on or asked for. */
  me(): { userId: string; deviceId: string; identity: KeyPair; agreement: KeyPair } | null;
  /** The chat's devices that may have keys; null when nobody can tell. */
  devices(conversationId: string, isFresh: boolean): Promise<MemberDevice[] | null>;
  /** The key that is trusted for this person, or the one that the service has now. */
  identityKey(userId: string, isFresh: boolean): Promise<Uint8Array | null>;
  isMember(conversationId: string, userId: string): boolean;
  /** Rejects with the service's code. */
  send(frame: Extract<ClientFrame, { type: "call.key" }>): Promise<unknown>;
  /** Null when a call with a key is forgotten. */
  onChange(callId: string, key: CallKey | null): void;
  now(): number;
  log(message: string, detail?: unknown): void;
}

interface CallKeyEntry {
  callId: string;
  conversationId: string;
  /** All that were made or opened here, in the order they came. */
  keys: Map<string, CallKey>;
  current: CallKey | null;
  /** By key, the devices for which this one has sealed it. */
  sentTo: Map<string, Set<string>>;
  /** By key, the people who are taken to have it. */
  knownTo: Map<string, Set<string>>;
  /** Still to be opened. */
  sealed: CallKeyShare[];
  call: CallState | null;
  /** Everybody who was ever in the call. */
  seen: Set<string>;
  isJoined: boolean;
  /** Somebody who knows the key has left. */
  isStale: boolean;
  /** When somebody last left. */
  leftAt: number;
  /** Of the newest key that was ever in use. */
  usedEpoch: number;
  /** The service doesn't know the call any more. */
  isGone: boolean;
  askedAt: number;
  seenAt: number;
}

const SHARES_PER_FRAME = 40;
const ASK_AGAIN_MS = 3000;
const KEPT_MS = 60_000;
const NEW_KEY_WITHIN_MS = 10_000;
const MAX_LEAD_MS = 24 * 60 * 60 * 1000;
/** Nobody can fill the memory with keys from outside the call. */
const MAX_SEALED = 500;

/**
 * Hands out the keys of calls. One person in a call, its keeper, makes a key, and a new one whenever somebody leaves.
 * Everybody who has the key passes it on to those who come later.
 */
export class CallKeyExchange {
  private readonly calls = new Map<string, CallKeyEntry>();
  private chain: Promise<void> = Promise.resolve();

  constructor(private readonly given: CallKeyDependencies) {}

  current(callId: string): CallKey | null {
    return this.calls.get(callId)?.current ?? null;
  }

  get size(): number {
    return this.calls.size;
  }

  /** The call as the service tells it; whether this device has joined it. */
  update(call: CallState, joined: boolean): Promise<void> {
    return this.serial(async () => {
      const entry = this.entry(call.callId, call.conversationId);
      const before = entry.call;
      const me = this.given.me()?.userId;
      Object.assign(entry, { conversationId: call.conversationId, call, isJoined: joined });
      entry.seenAt = this.given.now();
      for (const userId of call.participants) entry.seen.add(userId);

      const now = everyone(call);
      const hasLeft = (userId: string) => userId !== me && !now.has(userId);
      if (before && [...everyone(before)].some(hasLeft)) {
        entry.isStale = true;
        entry.leftAt = this.given.now();
      }
      await this.open(entry);
      this.recompute(entry);
      const isNew = (userId: string) => userId !== me && !before?.participants.includes(userId);
      await this.settle(entry, before !== null && call.participants.some(isNew));
    });
  }

  /** Keys that were sealed for this device. */
  receive(conversationId: string, callId: string, shares: CallKeyShare[]): Promise<void> {
    return this.serial(async () => {
      const entry = this.entry(callId, conversationId);
      if (entry.conversationId !== conversationId) return;
      entry.sealed = [...entry.sealed, ...shares].slice(-MAX_SEALED);
      if (await this.open(entry)) await this.settle(entry, false);
    });
  }

  /** Tries again what didn't work, and forgets calls that are over for long. */
  tick(liveCallIds: ReadonlySet<string>): Promise<void> {
    return this.serial(async () => {
      for (const entry of [...this.calls.values()]) {
        if (liveCallIds.has(entry.callId) || this.given.now() - entry.seenAt <= KEPT_MS) {
          await this.open(entry);
          this.recompute(entry);
          await this.settle(entry, false);
          continue;
        }
        this.calls.delete(entry.callId);
        if (entry.current) this.given.onChange(entry.callId, null);
      }
    });
  }

  reset(): Promise<void> {
    return this.serial(async () => this.calls.clear());
  }

  private entry(callId: string, conversationId: string): CallKeyEntry {
    const known = this.calls.get(callId);
    if (known) return known;
    const entry: CallKeyEntry = {
      ...{ callId, conversationId, keys: new Map(), current: null, sentTo: new Map(), knownTo: new Map() },
      ...{ sealed: [], call: null, seen: new Set(), isJoined: false, isStale: false, isGone: false },
      ...{ leftAt: 0, usedEpoch: 0, askedAt: 0, seenAt: this.given.now() },
    };
    this.calls.set(callId, entry);
    return entry;
  }

  /** One piece of work after the other, whatever each has to wait for. */
  private serial(work: () => Promise<void>): Promise<void> {
    this.chain = this.chain.then(work).catch((error) => this.given.log("call keys failed", errorText(error)));
    return this.chain;
  }

  private recompute(entry: CallKeyEntry) {
    const present = new Set(entry.call?.participants);
    const me = this.given.me();
    if (me) present.add(me.userId);
    let next = currentKey(entry.keys.values(), present);
    // Its maker may be the one who left. Others who left before know the key before it, and a new one is on its way.
    const isNewKeyDue = this.given.now() - entry.leftAt < NEW_KEY_WITHIN_MS;
    if (next && next.epoch < entry.usedEpoch && isNewKeyDue) next = null;
    if (next?.keyId === entry.current?.keyId) return;
    if (next && (!entry.current || next.epoch > entry.current.epoch)) entry.isStale = false;
    entry.current = next;
    entry.usedEpoch = Math.max(entry.usedEpoch, next?.epoch ?? 0);
    this.given.onChange(entry.callId, next);
  }

  private async settle(entry: CallKeyEntry, isFresh: boolean) {
    const { call, current } = entry;
    const me = this.given.me();
    if (!call?.e2ee?.on || !entry.isJoined || entry.isGone) return;
    if (!me || !call.participants.includes(me.userId)) return;
    if (keyKeeper(call) === me.userId && (!current || entry.isStale)) await this.makeKey(entry, me);
    else if (current) await this.handOut(entry, current, me, isFresh);
    else this.ask(entry);
  }

  private async makeKey(entry: CallKeyEntry, me: Me) {
    const newest = [...entry.keys.values()].sort((a, b) => b.epoch - a.epoch)[0];
    // Also when its maker has just left: the others still speak under it.
    const last = entry.current ?? newest;
    const avoid = last && keySlot(last.keyId);
    const key = newCallKey(me.userId, Math.max(this.given.now(), (newest?.epoch ?? 0) + 1), avoid);
    entry.keys.set(key.keyId, key);
    entry.knownTo.set(key.keyId, new Set([me.userId]));
    this.recompute(entry);
    await this.handOut(entry, key, me, true);
  }

  /** The keeper seals it for everybody, all others for those who came after it. */
  private async handOut(entry: CallKeyEntry, key: CallKey, me: Me, isFresh: boolean) {
    const { call, callId, conversationId } = entry;
    if (!call) return;
    const known = setIn(entry.knownTo, key.keyId);
    const targets =
      keyKeeper(call) === me.userId
        ? everyone(call)
        : new Set(call.participants.filter((userId) => !known.has(userId)));
    targets.delete(me.userId);
    if (targets.size === 0) return;

    const devices = await this.given.devices(conversationId, isFresh);
    if (!devices) return this.given.log("no member keys to seal a call key with", conversationId);
    const sent = setIn(entry.sentTo, key.keyId);
    const missing = devices.filter(({ userId, deviceId }) => targets.has(userId) && !sent.has(deviceId));
    for (const userId of targets) known.add(userId);

    const shares = missing.flatMap((device) => this.sealFor(device, callId, key, me));
    for (const { to } of shares) sent.add(to);
    for (let start = 0; start < shares.length; start += SHARES_PER_FRAME) {
      const part = shares.slice(start, start + SHARES_PER_FRAME);
      this.given.send({ type: "call.key", callId, shares: part }).catch((error) => {
        entry.isGone ||= isNotFound(error);
        for (const { to } of part) sent.delete(to);
        for (const userId of targets) known.delete(userId);
        this.given.log("could not hand out a call key", errorText(error));
      });
    }
  }

  private sealFor(device: MemberDevice, callId: string, key: CallKey, me: Me): CallKeyShare[] {
    try {
      return [sealCallKey(callId, key, me, device)];
    } catch (error) {
      // One device's useless key must not leave all others without sound.
      this.given.log("could not seal a call key", errorText(error));
      return [];
    }
  }

  private ask(entry: CallKeyEntry) {
    const now = this.given.now();
    if (now - entry.askedAt < ASK_AGAIN_MS) return;
    entry.askedAt = now;
    this.given.send({ type: "call.key", callId: entry.callId, shares: [] }).catch((error) => {
      entry.isGone ||= isNotFound(error);
    });
  }

  /** Answers whether a key came out. */
  private async open(entry: CallKeyEntry): Promise<boolean> {
    const me = this.given.me();
    if (!me) return false;
    // Anybody in the chat could send keys in the keeper's name. Only those count that come from within the call.
    const isDue = ({ su }: CallKeyShare) => entry.seen.has(su);
    const due = entry.sealed.filter(isDue);
    entry.sealed = entry.sealed.filter((share) => !isDue(share));

    let hasOpened = false;
    for (const share of due) {
      if (entry.keys.has(share.keyId)) continue;
      const key = await this.openShare(entry, share, me);
      if (!key) continue;
      entry.keys.set(key.keyId, key);
      entry.knownTo.set(key.keyId, new Set([key.by, ...(entry.call ? everyone(entry.call) : [])]));
      hasOpened = true;
    }
    if (hasOpened) this.recompute(entry);
    return hasOpened;
  }

  private async openShare(entry: CallKeyEntry, share: CallKeyShare, me: Me): Promise<CallKey | null> {
    const { isMember, identityKey, now, log } = this.given;
    if (share.to !== me.deviceId || share.epoch > now() + MAX_LEAD_MS) return null;
    if (!isMember(entry.conversationId, share.su) || !isMember(entry.conversationId, share.by)) {
      log("dropped a call key from outside the chat", share.su);
      return null;
    }
    for (const isFresh of [false, true]) {
      const senderKey = await identityKey(share.su, isFresh).catch(() => null);
      if (!senderKey) continue;
      try {
        return openCallKey(entry.callId, share, me, senderKey);
      } catch {
        // Perhaps they have a new key since.
      }
    }
    log("dropped a call key that did not open", share.su);
    return null;
  }
}

type Me = NonNullable<ReturnType<CallKeyDependencies["me"]>>;

function everyone({ participants, ringing }: CallState): Set<string> {
  return new Set([...participants, ...ringing]);
}

function setIn(sets: Map<string, Set<string>>, key: string): Set<string> {
  const set = sets.get(key) ?? new Set<string>();
  sets.set(key, set);
  return set;
}

function isNotFound(error: unknown): boolean {
  return (error as { code?: unknown } | null)?.code === "not_found";
}
