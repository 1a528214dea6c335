/*
 * Plays out whole calls by chance and checks which keys people end up with. A `Life` is both the
 * script and the service's side of one call: it moves the clock, picks what devices do, and passes
 * on and keeps the sealed keys. Each `Device` queues what it hears and feeds it piece by piece to
 * a real `CallKeyExchange`, whose requests come back into `Life.take`. Faults are gathered on the
 * way, and `live` returns them as texts, so an empty list is a good life. Seeded chance picks the
 * events, so a failing seed can be played again.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { setVerified } from "../../crypto/identity";
import { knownIdentity } from "../../crypto/keyRights";
import { certifyDevice } from "../../crypto/keyShares";
import { agreementKeyPair, signingKeyPair, toB64 } from "../../crypto/primitives";
import { TestPhone, TestService } from "../../crypto/testing/phones";
import { identityKeys } from "../../db/schema/encryption";
import { kv } from "../../db/schema/queues";
import type { CallState } from "../../model/callState";
import type { CallKeyShare, ClientFrame } from "../../model/clientFrames";
import { uuidv7 } from "../../model/ids";
import type { MemberKeysView } from "../../model/keys";
import { SeededRandom } from "../../sync/testing/worlds/SeededRandom";
import { CallKeyExchange } from "./CallKeyExchange";
import { newCallKey, sealCallKey } from "./callKey";

// Three people with two devices each, who come to a call, go on with it on their other device, leave and come back,
// with bad networks, clocks that differ, and a service that may show other keys for somebody.

const LIVES = 100;
/**
 * In a lying life the lie begins in the first half of these, so that enough steps follow it.
 */
const STEPS = 40;
const TICK_MS = 4000;

/**
 * What can reach a device. Empty `shares` ask it for its key, and "moved" says that its person is
 * in the call with the other device.
 */
type News = { type: "state"; call: CallState } | { type: "keys"; shares: CallKeyShare[] } | { type: "moved" };
type CallKeyFrame = Extract<ClientFrame, { type: "call.key" }>;

/** Shows to some people another identity for one of the others, and holds its keys. */
class LyingService extends TestService {
  readonly deceived = new Set<string>();
  readonly identity = signingKeyPair();
  readonly device = { deviceId: uuidv7(), ...agreementKeyPair() };
  impersonated: string | null = null;

  /**
   * `deceived` is looked up when a conversation is asked for, not when the keys object is made, so
   * phones that already hold the object meet the lie as soon as it starts.
   */
  override keysFor(userId: string) {
    const keys = super.keysFor(userId);
    return {
      ...keys,
      conversation: async (id: string) => {
        const { members } = await keys.conversation(id);
        return { members: this.deceived.has(userId) ? members.map((member) => this.forge(member)) : members };
      },
    };
  }

  stopLying() {
    this.deceived.clear();
    this.impersonated = null;
  }

  /**
   * All real devices give way to one of the service, certified with the false identity. The entry
   * agrees with itself, so only the identity key gives it away to somebody who knew the right one.
   */
  private forge(member: MemberKeysView): MemberKeysView {
    const { userId } = member;
    if (userId !== this.impersonated) return member;
    const { deviceId, publicKey } = this.device;
    const signature = certifyDevice(this.identity, userId, deviceId, publicKey);
    const identityKey = toB64(this.identity.publicKey);
    return { userId, identityKey, devices: [{ deviceId, publicKey: toB64(publicKey), signature }] };
  }
}

class Life {
  readonly devices: Device[] = [];
  readonly chat: string;
  /**
   * A set, so a fault that happens at many steps is reported once.
   */
  readonly faults = new Set<string>();
  readonly forgedKeys = new Set<string>();
  /**
   * The true time of this life. `Date` is set to it as well, while a device's own clock may be
   * off.
   */
  now = Date.UTC(2027, 0, 1, 12);
  /**
   * While this holds, requests can get lost and queues may stay unread. `live` ends it before it
   * compares keys.
   */
  isTroubled = true;
  /** The device with which each person is in the call. */
  private readonly joinedWith = new Map<string, Device>();
  /**
   * By device id, everything ever sealed for that device. Nothing is taken out, so an exchange
   * hears old shares again and has to bear repeats.
   */
  private readonly kept = new Map<string, CallKeyShare[]>();
  private readonly ringing = new Set<string>();
  private readonly callId = uuidv7();
  private readonly startedBy: string;
  /** Devices to which the service shows a false identity. */
  private deceived: readonly Device[] = [];
  /** Whether everybody has compared codes with everybody. */
  private areCompared = false;

  constructor(
    readonly service: LyingService,
    readonly chance: SeededRandom,
  ) {
    const { phones } = service;
    // The service and its phones are shared by all lives, so a lie from the life before must end
    // here.
    service.stopLying();
    vi.setSystemTime(this.now);
    this.chat = service.newChat(...phones);
    this.devices = phones.map((phone) => new Device(this, phone));
    this.startedBy = phones[0].userId;
  }

  /**
   * Built anew on each read, with copied lists. News in a queue therefore keeps the state of the
   * moment it was sent, and a slow device really sees old states.
   */
  get call(): CallState {
    const startedAt = "2027-01-01T12:00:00.000Z";
    return {
      ...{ conversationId: this.chat, callId: this.callId, kind: "voice", state: "active", startedAt },
      ...{ startedBy: this.startedBy, answeredAt: null, e2ee: { on: true, waitingFor: [] } },
      participants: [...this.joinedWith.keys()],
      ringing: [...this.ringing],
    };
  }

  /**
   * First an honest start, then the troubled steps, then two quiet stretches in which everything
   * must settle before the keys are compared.
   */
  async live(isLying: boolean): Promise<string[]> {
    const { chance, devices } = this;
    this.areCompared = isLying && chance.chance(0.5);
    // Each phone fetches the keys while the service is still honest, so it has met the right
    // identities before any lie.
    for (const { phone } of devices) await phone.core.refreshEncryptionState(this.chat);
    if (this.areCompared) {
      for (const { phone } of devices) for (const { userId } of phones) setVerified(phone.db, userId, true);
    }
    this.join(devices[0]);
    for (const { userId } of phones) if (userId !== this.startedBy) this.ringing.add(userId);
    this.tell();

    // The loop never reaches `STEPS`, so an honest life never lies.
    const liesFrom = isLying ? chance.below(STEPS / 2) : STEPS;
    for (let step = 0; step < STEPS; step++) {
      // The fourth power makes most pauses short and a few long: 0.5 gives 3750 ms, which is less
      // than a tick, and 0.9 gives 39,366 ms, which is nine ticks and a rest.
      await this.pass(chance.next() ** 4 * 60_000);
      if (step === liesFrom) this.lie();
      if (chance.chance(0.3)) this.sendForgedKey();
      this.act(chance.pick(devices));
    }
    // From here on requests arrive and `pass` empties the queues. Without that, a difference at
    // the end could be mere delay.
    this.isTroubled = false;
    for (const device of devices) if (!device.isOnline) this.comeBack(device);
    await this.pass(10 * TICK_MS);
    // Whoever has lost the call is out of it after a while.
    for (const [userId, device] of this.joinedWith) if (!device.isJoined) this.joinedWith.delete(userId);
    this.tell();
    // The people who were just taken out may still hold the key, so the others get ten more ticks
    // to change it.
    await this.pass(10 * TICK_MS);
    // A lie may rightly leave people without a common key, so a lying life is judged by its faults
    // alone.
    return [...this.faults, ...(isLying ? [] : this.differences())];
  }

  /** What a device says to the service. */
  async take(from: Device, { shares }: CallKeyFrame) {
    const { userId } = from.phone;
    const fail = (code: string) => {
      throw Object.assign(new Error(code), { code });
    };
    // Half of the lost requests fail here with nothing done. The other half are carried out and
    // fail at the end, so the sender can't tell whether its keys arrived and has to cope with
    // sending twice.
    const isLost = this.isTroubled && this.chance.chance(0.15);
    if (!from.isOnline || (isLost && this.chance.chance(0.5))) fail("timeout");
    // Goes by person, not by device: the other device of somebody in the call gets through as
    // well.
    if (!this.joinedWith.has(userId)) fail("forbidden");
    // No shares means that the sender asks for the key. All devices of the other people in the
    // call hear of it, and the sender gets again what was kept for it.
    if (shares.length === 0) {
      for (const device of this.devices) {
        const isAsked = this.joinedWith.has(device.phone.userId) && device.phone.userId !== userId;
        if (isAsked) device.hear({ type: "keys", shares: [] });
      }
      this.repeatKeys(from);
    }
    for (const share of shares) {
      if (share.to === this.service.device.deviceId) this.faults.add("a key was sealed for the service");
      // Kept before it is delivered, because a device that is offline drops what it hears and gets
      // it only through `repeatKeys`.
      this.kept.set(share.to, [...(this.kept.get(share.to) ?? []), share]);
      this.devices.find(({ phone }) => phone.deviceId === share.to)?.hear({ type: "keys", shares: [share] });
    }
    if (isLost) fail("timeout");
  }

  /**
   * One thing that a person does. The order matters: an offline device can only come back, and
   * joining or leaving needs a device that has read all its news, as people act on what they see.
   */
  private act(device: Device) {
    const { userId } = device.phone;
    const { chance, joinedWith } = this;
    if (!device.isOnline) return this.comeBack(device);
    if (chance.chance(0.15)) return device.goOffline();
    // Who comes anew without having compared codes can't know.
    if (!this.areCompared && this.service.deceived.has(userId)) return;
    if (chance.chance(0.1)) return device.restart();
    if (!device.isUpToDate) return;
    // Some decline while it rings. Otherwise a device that isn't in the call joins, which also
    // covers one that was restarted or replaced, and one that is in may leave, but never as the
    // last person, so the call goes on.
    if (!joinedWith.has(userId) && this.ringing.has(userId) && chance.chance(0.2))
      this.ringing.delete(userId);
    else if (joinedWith.get(userId) !== device || !device.isJoined) this.join(device);
    else if (joinedWith.size > 1 && chance.chance(0.4)) this.leave(device);
    this.tell();
  }

  /**
   * A person is in the call with one device at most: the entry is overwritten, and the device that
   * had it is told. Joining again with the same device tells nobody to go.
   */
  private join(device: Device) {
    const { userId } = device.phone;
    const other = this.joinedWith.get(userId);
    if (other !== device) other?.hear({ type: "moved" });
    this.joinedWith.set(userId, device);
    this.ringing.delete(userId);
    device.isJoined = true;
  }

  private leave(device: Device) {
    device.isJoined = false;
    this.joinedWith.delete(device.phone.userId);
  }

  /**
   * Online comes first, since `hear` drops everything before that. The device then learns that it
   * was replaced, if it was, before it reads the state and its keys.
   */
  private comeBack(device: Device) {
    device.isOnline = true;
    if (this.joinedWith.get(device.phone.userId) !== device) device.hear({ type: "moved" });
    device.hear({ type: "state", call: this.call });
    this.repeatKeys(device);
  }

  private repeatKeys(device: Device) {
    const shares = this.kept.get(device.phone.deviceId);
    if (shares) device.hear({ type: "keys", shares });
  }

  private tell() {
    for (const device of this.devices) device.hear({ type: "state", call: this.call });
  }

  /**
   * Moves time in steps of at most one tick. For 10,000 ms the steps are 4000, 4000 and 2000, and
   * only the two full ones end with a tick of the exchanges.
   */
  private async pass(ms: number) {
    for (let left = ms; left > 0; left -= TICK_MS) {
      this.now += Math.min(left, TICK_MS);
      vi.setSystemTime(this.now);
      // News overtake each other between devices, never on the way to one.
      for (let news = 0; news < 40; news++) await this.chance.pick(this.devices).takeIn();
      // Taking in news can make an exchange send, which fills other queues, so this goes round
      // until all are empty at once.
      while (!this.isTroubled && this.devices.some(({ isUpToDate }) => !isUpToDate)) {
        for (const device of this.devices) await device.takeIn();
      }
      if (left < TICK_MS) return;
      for (const device of this.devices) await device.exchange.tick(new Set([this.callId]));
    }
  }

  /** To everybody who could know better: they have compared codes, or are in the call. */
  private lie() {
    const { service, chance, devices } = this;
    // Without compared codes, only somebody in the call can be impersonated, as those who are
    // deceived must have had a chance to know the real person.
    const people = this.areCompared ? phones.map(({ userId }) => userId) : [...this.joinedWith.keys()];
    const impersonated = chance.pick(people);
    // By what the device itself knows: it has joined, has seen the person in the call and holds a
    // key.
    const isInCall = (device: Device) =>
      this.joinedWith.get(device.phone.userId) === device &&
      device.isJoined &&
      device.sees(impersonated) &&
      device.exchange.current(this.callId) !== null;
    this.deceived = devices
      .filter(({ phone }) => phone.userId !== impersonated)
      .filter((device) => this.areCompared || isInCall(device));
    service.impersonated = impersonated;
    // The service lies by person, so the other device of a deceived person is shown the false keys
    // too, though forged keys go only to the devices in `this.deceived`.
    for (const { phone } of this.deceived) service.deceived.add(phone.userId);
  }

  /**
   * Does nothing until the lie has begun. The key is noted as forged before anybody hears of it,
   * so `noteKey` knows it at once.
   */
  private sendForgedKey() {
    const { identity, device, impersonated } = this.service;
    if (!impersonated) return;
    const key = newCallKey(impersonated, this.now + 600_000);
    this.forgedKeys.add(key.keyId);
    const from = { userId: impersonated, deviceId: device.deviceId, identity };
    for (const { phone, hear } of this.deceived) {
      // The phone's real public key, so the share is made out properly and only the sender's
      // identity is false.
      const to = { deviceId: phone.deviceId, publicKey: phone.session!.device.publicKey };
      hear({ type: "keys", shares: [sealCallKey(this.callId, key, from, to)] });
    }
  }

  /**
   * People in the call must all have a key, and the same one. After that, no device of somebody
   * who neither takes part nor is being rung may ever have been sent this key.
   */
  private differences(): string[] {
    const inCall = [...this.joinedWith.values()];
    const keys = inCall.map((device) => device.exchange.current(this.callId)?.keyId);
    if (keys.includes(undefined) || new Set(keys).size > 1) return [`keys in the call: ${keys.join()}`];
    return this.devices
      .filter(({ phone: { userId } }) => !this.joinedWith.has(userId) && !this.ringing.has(userId))
      .filter(({ phone }) => this.kept.get(phone.deviceId)?.some(({ keyId }) => keyId === keys[0]))
      .map(() => "somebody knows the key who has left");
  }

  /**
   * Called at every change of a device's key. Without a key there is nothing to check.
   */
  noteKey(keyId: string | undefined) {
    if (keyId && this.forgedKeys.has(keyId)) this.faults.add("a forged key was used");
  }
}

class Device {
  isOnline = true;
  isJoined = false;
  exchange: CallKeyExchange;
  private news: News[] = [];
  private call: CallState | null = null;
  /**
   * In about three of ten devices the clock is wrong, by up to 300,000,000 ms, about three and a
   * half days, either way.
   */
  private readonly clockIsAheadBy: number;

  constructor(
    private readonly life: Life,
    readonly phone: TestPhone,
  ) {
    this.exchange = this.newExchange();
    this.clockIsAheadBy = life.chance.chance(0.3) ? life.chance.between(-300_000_000, 300_000_000) : 0;
  }

  /**
   * An arrow function in a field, so that `sendForgedKey` can take it off the device and still
   * reach the right queue.
   */
  hear = (news: News) => {
    if (this.isOnline) this.news.push(news);
  };

  /** In the call. */
  sees(userId: string) {
    return this.call?.participants.includes(userId) ?? false;
  }

  get isUpToDate() {
    return this.news.length === 0;
  }

  /**
   * Unread news is lost, not put off. `comeBack` makes up for it with the present state and all
   * kept keys.
   */
  goOffline() {
    this.isOnline = false;
    this.news = [];
  }

  /** As when a page is loaded anew. */
  restart() {
    // A new exchange knows no keys. The service still lists the person, so `act` lets the device
    // join again because `isJoined` is false.
    this.exchange = this.newExchange();
    this.isJoined = false;
    this.goOffline();
  }

  /**
   * Takes in one piece of news, the oldest, so other devices can get ahead in between.
   */
  async takeIn() {
    const news = this.news.shift();
    if (!news) return;
    if (news.type === "keys")
      return this.exchange.receive(this.life.chat, this.life.call.callId, news.shares);
    if (news.type === "moved") this.isJoined = false;
    else {
      // Only the change from listed to not listed ends it. A device that has just joined may still
      // read older states without its person, and those must not throw it out.
      const wasIn = this.sees(this.phone.userId);
      this.call = news.call;
      if (wasIn && !this.sees(this.phone.userId)) this.isJoined = false;
    }
    // Also after "moved", with the last state it knows, so the exchange learns that this device is
    // no longer in.
    if (this.call) await this.exchange.update(this.call, this.isJoined);
  }

  private newExchange(): CallKeyExchange {
    const { db, core, userId } = this.phone;
    return new CallKeyExchange({
      me: () => {
        const { identity, device } = this.phone.session!;
        return { userId, deviceId: this.phone.deviceId, identity, agreement: device };
      },
      // Like the app, it asks again when the plan is older than 30 seconds. `Date.now()` is the
      // life's time here, not the device's wrong clock.
      async devices(chat, isFresh) {
        const known = core.plans.get(chat);
        if (isFresh || !known || Date.now() - known.at > 30_000) await core.refreshEncryptionState(chat);
        return core.plans.get(chat)?.devices ?? null;
      },
      identityKey: (id) =>
        id === userId ? toB64(this.phone.session!.identity.publicKey) : knownIdentity(db, id),
      isMember: () => true,
      send: (frame) => this.life.take(this, frame),
      onChange: (_, key) => this.life.noteKey(key?.keyId),
      // The exchange gets both clocks: the device's own, which may be off, and the service's,
      // which is right.
      now: () => this.life.now + this.clockIsAheadBy,
      serverNow: () => this.life.now,
      log() {},
    });
  }
}

const service = new LyingService();
let phones: TestPhone[];
beforeAll(() => {
  // Only `Date` is faked, so promises and real timers go on as usual.
  vi.useFakeTimers({ toFake: ["Date"] });
  // The second phone is given the first one and belongs to the same person: three pairs, six
  // devices.
  phones = [1, 2, 3].flatMap(() => {
    const phone = new TestPhone(service);
    return [phone, new TestPhone(service, phone)];
  });
});
afterAll(() => vi.useRealTimers());

test.each([
  ["wherever they go on with it, people in a call have one key", false],
  ["nobody speaks or listens under a key of the service", true],
])("%s", { timeout: 120_000 }, async (_, isLying) => {
  for (let seed = 1; seed <= LIVES; seed++) {
    // Phones outlive a life, so the identities and other entries they stored must go, or one seed
    // would change the next.
    for (const { db } of phones) for (const table of [identityKeys, kv]) db.delete(table).run();
    const life = new Life(service, new SeededRandom(seed));
    expect(await life.live(isLying), `seed ${seed}`).toEqual([]);
  }
});
