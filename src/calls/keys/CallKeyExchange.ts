import type { MemberDevice } from "../../crypto/keyRights";
import { fromB64, type KeyPair } from "../../crypto/primitives";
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
  /** With which this person may have keys, as far as this device has seen. Null while that is for somebody to decide. */
  identityKey(userId: string): string | null;
  isMember(conversationId: string, userId: string): boolean;
  /** Rejects with the service's code. */
  send(frame: Extract<ClientFrame, { type: "call.key" }>): Promise<unknown>;
  /** Null when a call with a key is forgotten. */
  onChange(callId: string, key: CallKey | null): void;
  now(): number;
  /** The service's time. The phone's own clock may be days off. */
  serverNow(): number;
  log(message: string, detail?: unknown): void;
}

interface CallKeyEntry {
  callId: string;
  conversationId: string;
  /** All that were made here or came from their makers. */
  keys: Map<string, CallKey>;
  /** What others say somebody has made. It counts until a key comes from that person. */
  passedOn: Map<string, CallKey>;
  current: CallKey | null;
  /** By key, the devices for which this one has sealed it. */
  sentTo: Map<string, Set<string>>;
  /** By key, the people who are taken to have it. */
  knownTo: Map<string, Set<string>>;
  /** By person, the identity key with which they are in this call. Nobody gets another one while it lasts. */
  identities: Map<string, string>;
  /** Still to be opened. */
  sealed: CallKeyShare[];
  call: CallState | null;
  /** Everybody who was ever in the call. */
  seen: Set<string>;
  isJoined: boolean;
  /** Somebody may know the key who has left: as the keeper, this device makes a new one. */
  isStale: boolean;
  /** How often somebody has asked for the key in use. */
  asks: number;
  /** When somebody last left. */
  leftAt: number;
  /** Of the newest key that was in use by then. */
  leftEpoch: number;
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
/** The keeper answers whoever asks for a key, and may be out of reach. From this time on, everybody does. */
const EVERYBODY_ANSWERS = 2;
const MAX_LEAD_MS = 24 * 60 * 60 * 1000;
/** Nobody can fill the memory with keys from outside the call. */
const MAX_SEALED = 500;

/**
 * Hands out the keys of calls. One person in a call, its keeper, makes a key, and a new one whenever somebody leaves or
 * the keeper goes on with another device. Everybody who has the key passes it on to those who come later.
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
      // What came before is from another device, which may not have noticed who left.
      if (joined && !entry.isJoined) entry.isStale = true;
      Object.assign(entry, { conversationId: call.conversationId, call, isJoined: joined });
      entry.seenAt = this.given.now();
      for (const userId of call.participants) entry.seen.add(userId);

      const now = everyone(call);
      const hasLeft = (userId: string) => userId !== me && !now.has(userId);
      if (before && [...everyone(before)].some(hasLeft)) {
        entry.isStale = true;
        entry.leftAt = this.given.now();
        entry.leftEpoch = entry.usedEpoch;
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
      const isAsk = shares.length === 0;
      if (isAsk) entry.asks++;
      if ((await this.open(entry)) || isAsk) await this.settle(entry, isAsk);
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
      ...{ callId, conversationId, keys: new Map(), passedOn: new Map(), current: null },
      ...{ sentTo: new Map(), knownTo: new Map(), identities: new Map() },
      ...{ sealed: [], call: null, seen: new Set(), isJoined: false, isStale: false, isGone: false },
      ...{ asks: 0, leftAt: 0, leftEpoch: -1, usedEpoch: 0, askedAt: 0, seenAt: this.given.now() },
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
    const makers = new Set([...entry.keys.values()].map(({ by }) => by));
    const passedOn = [...entry.passedOn.values()].filter(({ by }) => !makers.has(by));
    let next = currentKey([...entry.keys.values(), ...passedOn], present);
    // Its maker may be the one who left. Others who left before know the key before it, and a new one is on its way.
    const isNewKeyDue = this.given.now() - entry.leftAt < NEW_KEY_WITHIN_MS;
    if (next && next.epoch < entry.usedEpoch && isNewKeyDue) next = null;
    if (next?.keyId === entry.current?.keyId) return;
    entry.current = next;
    entry.asks = 0;
    entry.usedEpoch = Math.max(entry.usedEpoch, next?.epoch ?? 0);
    this.given.onChange(entry.callId, next);
  }

  private async settle(entry: CallKeyEntry, isFresh: boolean) {
    const { call, current } = entry;
    const me = this.given.me();
    if (!call?.e2ee?.on || !entry.isJoined || entry.isGone) return;
    if (!me || !call.participants.includes(me.userId)) return;
    const isDue = keyKeeper(call) === me.userId ? !current || entry.isStale : this.standsIn(entry, call, me);
    if (isDue) await this.makeKey(entry, me);
    else if (current) await this.handOut(entry, current, me, isFresh);
    else this.ask(entry);
    // Before the service can show somebody else's. A slow answer must not hold up the next key.
    if (call.participants.some((userId) => !entry.identities.has(userId))) void this.devices(entry, false);
  }

  /** A keeper out of reach doesn't notice who leaves, and may never have heard of them. Then it is the others' turn. */
  private standsIn({ current, leftAt, leftEpoch }: CallKeyEntry, call: CallState, { userId }: Me): boolean {
    if ((current?.epoch ?? 0) > leftEpoch) return false;
    const keeper = keyKeeper(call);
    const turn = call.participants.filter((id) => id !== keeper && id <= userId).length;
    return this.given.now() - leftAt >= turn * NEW_KEY_WITHIN_MS;
  }

  private async makeKey(entry: CallKeyEntry, me: Me) {
    // Clocks differ, so it counts on from the newest one, also when only the others speak under that.
    const known = [...entry.keys.values(), ...entry.passedOn.values()];
    const newest = known.sort((a, b) => b.epoch - a.epoch)[0];
    // Others refuse one from the future, and older apps know no time but their own.
    const time = Math.round(Math.min(this.given.now(), this.given.serverNow()));
    const epoch = Math.max(time, (newest?.epoch ?? 0) + 1);
    const key = newCallKey(me.userId, epoch, newest && keySlot(newest.keyId));
    entry.isStale = false;
    entry.keys.set(key.keyId, key);
    entry.knownTo.set(key.keyId, new Set([me.userId]));
    this.recompute(entry);
    await this.handOut(entry, key, me, true);
  }

  /** The keeper seals it for everybody, all others for those who came after it or lack it. */
  private async handOut(entry: CallKeyEntry, key: CallKey, me: Me, isFresh: boolean) {
    const { call, callId, conversationId } = entry;
    if (!call) return;
    const known = setIn(entry.knownTo, key.keyId);
    const isWanted = entry.asks >= EVERYBODY_ANSWERS;
    const mayLack = (userId: string) => isWanted || !known.has(userId);
    const targets =
      keyKeeper(call) === me.userId ? everyone(call) : new Set(call.participants.filter(mayLack));
    if (targets.size === 0) return;

    const devices = await this.devices(entry, isFresh || isWanted);
    if (!devices) return this.given.log("no member keys to seal a call key with", conversationId);
    entry.asks = 0;
    const sent = setIn(entry.sentTo, key.keyId).add(me.deviceId);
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

    const { current } = entry;
    let hasOpened = false;
    for (const share of due) {
      const isFromMaker = share.su === share.by;
      if (entry.keys.has(share.keyId) || (!isFromMaker && entry.passedOn.has(share.keyId))) continue;
      const key = await this.openShare(entry, share, me);
      if (!key) continue;
      (isFromMaker ? entry.keys : entry.passedOn).set(key.keyId, key);
      entry.knownTo.set(key.keyId, new Set([key.by, ...(entry.call ? everyone(entry.call) : [])]));
      hasOpened = true;
      // As the keeper, this device goes on from it with a key of its own: it can't tell who has left since.
      if (share.su !== me.userId && key.epoch >= (current?.epoch ?? 0)) entry.isStale = true;
      // Whoever makes a key that doesn't follow the one in use lacks that one.
      if (current && isFromMaker && key.epoch <= current.epoch) entry.asks = EVERYBODY_ANSWERS;
    }
    if (hasOpened) this.recompute(entry);
    return hasOpened;
  }

  private async openShare(entry: CallKeyEntry, share: CallKeyShare, me: Me): Promise<CallKey | null> {
    const { isMember, now, serverNow, log } = this.given;
    const { su, by } = share;
    const latest = Math.max(now(), serverNow()) + MAX_LEAD_MS;
    if (share.to !== me.deviceId || share.epoch > latest) return null;
    if (!isMember(entry.conversationId, su) || !isMember(entry.conversationId, by)) {
      log("dropped a call key from outside the chat", su);
      return null;
    }
    for (const isFresh of [false, true]) {
      if (isFresh) await this.devices(entry, true); // perhaps they have a new key since
      const [sender, maker] = [su, by].map((id) => entry.identities.get(id) ?? this.given.identityKey(id));
      if (!sender || !maker) continue;
      try {
        const key = openCallKey(entry.callId, share, me, fromB64(sender));
        entry.identities.set(su, sender);
        return key;
      } catch {
        // The reason doesn't matter: it is tried once more, or dropped.
      }
    }
    log("dropped a call key that did not open", su);
    return null;
  }

  /** Those that may have keys. Once this device is in the call, everybody in it stays who they are. */
  private async devices(entry: CallKeyEntry, isFresh: boolean): Promise<MemberDevice[] | null> {
    const { identities } = entry;
    const devices = await this.given.devices(entry.conversationId, isFresh);
    const isMet = (userId: string) => entry.isJoined && entry.call?.participants.includes(userId);
    for (const { userId, identityKey } of devices ?? []) {
      if (isMet(userId) && !identities.has(userId)) identities.set(userId, identityKey);
    }
    const isSame = ({ userId, identityKey }: MemberDevice) =>
      (identities.get(userId) ?? identityKey) === identityKey;
    return devices?.filter(isSame) ?? null;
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
