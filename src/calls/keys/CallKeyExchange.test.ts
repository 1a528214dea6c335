/*
 * Plays calls between several key exchanges in one process and checks which device ends up with
 * which key. One shared world stands for the service: it holds the call, the clock, every share it
 * took and a switch that makes sends fail. A test changes the participants, each device hears of
 * it in turn, and what the exchanges send goes back through the world to the receivers. Nothing
 * runs by itself: time stands still until a test moves it, and retries happen only in the rounds
 * of ticks, so a test moves the clock first and settles afterwards.
 */
import { beforeEach, expect, test } from "vitest";
import type { MemberDevice } from "../../crypto/keyRights";
import { agreementKeyPair, signingKeyPair, toB64 } from "../../crypto/primitives";
import type { CallState } from "../../model/callState";
import { CallKeyShare } from "../../model/clientFrames";
import { uuidv7 } from "../../model/ids";
import { CallKeyExchange } from "./CallKeyExchange";
import { keySlot, newCallKey, sealCallKey } from "./callKey";

const CHAT = uuidv7();
const DAY_MS = 24 * 60 * 60 * 1000;

/** One call, with a service that passes keys on and forgets none. */
class TestCall {
  readonly devices: TestDevice[] = [];
  /**
   * By device id, in the order they were sent. Tests read from it who could ever open which key,
   * also for devices that have left.
   */
  readonly kept = new Map<string, CallKeyShare[]>();
  /**
   * Empty frames, which ask for a key, are in here too. Lost ones are not.
   */
  readonly frames: CallKeyShare[][] = [];
  call: CallState = {
    ...{ conversationId: CHAT, callId: uuidv7(), kind: "voice", state: "active", startedBy: "" },
    ...{ startedAt: "2027-01-01T12:00:00.000Z", answeredAt: null, participants: [], ringing: [] },
    e2ee: { on: true, waitingFor: [] },
  };
  now = Date.UTC(2027, 0, 1, 12);
  /**
   * While true, sends fail with "timeout". Only "not_found" makes an exchange give the call up, so
   * after this one it tries again.
   */
  loses = false;

  /** Another device of somebody, or somebody else's first. */
  add(userId = uuidv7()): TestDevice {
    // Devices of one person share the identity key pair, but each has its own device id and
    // agreement keys. So a key must be sealed for each of them.
    const sibling = this.devices.find((device) => device.userId === userId);
    const device = new TestDevice(this, userId, sibling?.identity);
    this.devices.push(device);
    return device;
  }

  /**
   * Devices that aren't named hear of the call as well, as not joined. The first participant ever
   * told becomes the starter for good, and so is the keeper whenever they take part.
   */
  async tell(participants: TestDevice[], ringing: TestDevice[] = []) {
    const ids = (devices: TestDevice[]) => [...new Set(devices.map(({ userId }) => userId))];
    this.call = { ...this.call, participants: ids(participants), ringing: ids(ringing) };
    this.call.startedBy ||= this.call.participants[0];
    for (const device of this.devices) await device.hear(participants.includes(device));
    await this.settle();
  }

  /** Keys and answers travel for a while. */
  async settle() {
    // A tick waits in line behind whatever the device has received before. Several rounds are
    // needed because an ask, its answer and a key made in return each land in another device's
    // line.
    for (let round = 0; round < 4; round++) for (const device of this.devices) await device.rest();
  }

  async pass(from: TestDevice, shares: CallKeyShare[]) {
    if (this.loses) throw Object.assign(new Error("Too late"), { code: "timeout" });
    for (const { epoch } of shares) CallKeyShare.shape.epoch.parse(epoch);
    this.frames.push(shares);
    // An empty frame is an ask: the asker gets again all that was kept for this device, and the
    // devices of other people get the empty list, which they count as an ask. The asker's own
    // other devices aren't told.
    if (shares.length === 0) {
      void from.receive(this.kept.get(from.deviceId) ?? []);
      for (const device of this.devices) if (device.userId !== from.userId) void device.receive([]);
    }
    for (const share of shares) {
      this.kept.set(share.to, [...(this.kept.get(share.to) ?? []), share]);
      void this.devices.find(({ deviceId }) => deviceId === share.to)?.receive([share]);
    }
  }
}

class TestDevice implements MemberDevice {
  readonly deviceId = uuidv7();
  readonly identityKey: string;
  /**
   * Hears, receives and retries nothing, but keeps its state. The others still find it in the
   * device list and go on sealing for it.
   */
  isAway = false;
  clockIsAheadBy = 0;
  /** Older ones go by their own clocks alone. */
  knowsServerTime = true;
  /**
   * Stays as it is until a fresh list is wanted, so a device that was added later goes unnoticed
   * until then.
   */
  private listed: TestDevice[] = [];
  readonly agreement = agreementKeyPair();
  readonly publicKey = this.agreement.publicKey;
  /**
   * Can be built before the constructor has run, as the exchange only stores these callbacks and
   * reads the device when it calls them.
   */
  exchange = this.newExchange();

  constructor(
    private readonly world: TestCall,
    readonly userId: string,
    readonly identity = signingKeyPair(),
  ) {
    this.identityKey = toB64(identity.publicKey);
  }

  get key() {
    return this.exchange.current(this.world.call.callId);
  }

  hear = async (isJoined: boolean) => this.isAway || this.exchange.update(this.world.call, isJoined);
  receive = async (shares: CallKeyShare[]) =>
    this.isAway || this.exchange.receive(CHAT, this.world.call.callId, shares);
  /**
   * The call counts as live, so it isn't forgotten, however far a test moves the clock.
   */
  rest = async () => this.isAway || this.exchange.tick(new Set([this.world.call.callId]));

  /**
   * Loses keys and everything seen of the call. Device id, identity and agreement keys stay, so
   * shares that were kept can be opened again.
   */
  restart() {
    this.exchange = this.newExchange();
  }

  private newExchange(): CallKeyExchange {
    return new CallKeyExchange({
      me: () => this,
      devices: async (_, isFresh) => {
        if (isFresh || this.listed.length === 0) this.listed = [...this.world.devices];
        return this.listed;
      },
      identityKey: (userId) =>
        this.world.devices.find((device) => device.userId === userId)?.identityKey ?? null,
      isMember: () => true,
      send: ({ shares }) => this.world.pass(this, shares),
      onChange() {},
      now: () => this.world.now + this.clockIsAheadBy,
      // The half makes this a fraction: with a clock that is days ahead, the smaller time is this
      // one, and the epoch must be rounded before it is sent.
      serverNow: () => this.world.now + (this.knowsServerTime ? 0.5 : this.clockIsAheadBy),
      log() {},
    });
  }
}

let world: TestCall;
beforeEach(() => {
  world = new TestCall();
});

test("everybody in the call has the same key, whenever they come", async () => {
  const [ana, ben, cleo] = [world.add(), world.add(), world.add()];
  await world.tell([ana], [ben]);
  expect(ben.key).toMatchObject({ by: ana.userId }); // while it still rings
  await world.tell([ana, ben]);
  const first = ana.key!;
  world.now += 60_000;
  await world.tell([ana, ben, cleo]);
  expect([ana, ben, cleo].map(({ key }) => key)).toEqual([first, first, first]);

  // A page that was loaded anew has lost everything, and asks.
  ben.restart();
  await ben.hear(true);
  await world.settle();
  expect(ben.key).toEqual(first);
});

test("a call goes on with another device, also one whose clock is behind, and comes back", async () => {
  const [phone, ben] = [world.add(), world.add()];
  const tablet = world.add(phone.userId);
  await world.tell([phone, ben]);
  expect(tablet.key).toEqual(phone.key);
  // From here the clock gives less than the epochs in use, so a new key has to count on from the
  // newest one that is known.
  world.now -= 3_600_000;
  const goOnWith = async (device: TestDevice) => {
    const before = ben.key!;
    await world.tell([device, ben]);
    expect(ben.key).toEqual(device.key);
    expect(ben.key!.epoch).toBeGreaterThan(before.epoch);
  };
  await goOnWith(tablet);
  await goOnWith(phone);
  phone.isAway = true;
  // Its first key takes its epoch from the slow clock and is too low. Ben sees that it doesn't
  // follow his and passes his on; the new device then makes another, one above that.
  await goOnWith(world.add(phone.userId)); // which has never heard of a key
});

// A receiver refuses epochs more than one day past the later of the two times it knows. In the
// first row ana must take the service's time, as her own, 3 days ahead, would be refused. In the
// last, ben knows only his slow clock, and accepts because ana takes the earlier time, her own.
test.each([
  [3, 0, false],
  [3, -3, true],
  [0, -3, true],
  [-3, -3, false],
])(
  "whose clocks are %i and %i days ahead have one key; the second knows the service's time: %s",
  async (ahead, othersAhead, knowsServerTime) => {
    const [ana, ben] = [world.add(), world.add()];
    ana.clockIsAheadBy = ahead * DAY_MS;
    Object.assign(ben, { clockIsAheadBy: othersAhead * DAY_MS, knowsServerTime });
    await world.tell([ana, ben]);
    expect(ana.key).not.toBeNull();
    expect(ben.key).toEqual(ana.key);
  },
);

test("a device that is new gets the key, also while its keeper is out of reach", async () => {
  const [ana, ben, cleo] = [world.add(), world.add(), world.add()];
  await world.tell([ana, ben, cleo]);
  const laptop = world.add(cleo.userId);
  // The same people are in the call, so nobody loads the device list anew for this. The laptop has
  // no key and asks, and that makes the keeper look again.
  await world.tell([ana, ben, laptop]);
  expect(laptop.key).toEqual(ana.key);

  ana.isAway = true;
  const tablet = world.add(cleo.userId);
  await world.tell([ana, ben, tablet]);
  // Past the 3 seconds after which a device without a key may ask again. From the second ask that
  // ben counts for a key, he answers in the keeper's place.
  world.now += 4000;
  await world.settle();
  expect(tablet.key).toEqual(ana.key);
});

test.each([
  ["left", true],
  ["declined", false],
])("who %s can't open what is said afterwards", async (_, hasJoined) => {
  const [ana, ben, cleo] = [world.add(), world.add(), world.add()];
  // People who are only rung get the key too, so declining must lead to a new one just as leaving
  // does.
  await world.tell(hasJoined ? [ana, ben, cleo] : [ana, ben], hasJoined ? [] : [cleo]);
  const first = ana.key!;
  await world.tell([ana, ben]);
  expect(ana.key!.epoch).toBeGreaterThan(first.epoch);
  expect(keySlot(ana.key!.keyId)).not.toBe(keySlot(first.keyId));
  expect(ben.key).toEqual(ana.key);
  expect(world.kept.get(cleo.deviceId)!.map(({ keyId }) => keyId)).toEqual([first.keyId]);

  // The keeper leaves too: somebody else makes the next one.
  world.now -= 3_600_000; // on a phone whose clock is behind
  await world.tell([ben]);
  expect(ben.key).toMatchObject({ by: ben.userId });
  expect(world.kept.get(ana.deviceId) ?? []).toEqual([]);
});

test("nobody goes back to a key that somebody knows who has left", async () => {
  // Plain names fix the order: without ana, ben is the first in the sorted list and becomes the
  // keeper.
  const [ana, ben, cleo, dan] = ["ana", "ben", "cleo", "dan"].map((userId) => world.add(userId));
  await world.tell([ana, ben, cleo, dan]);
  await world.tell([ben, cleo, dan]);
  expect(dan.key).toMatchObject({ by: "ben" });
  world.now += 60_000;
  await world.tell([ana, ben, cleo, dan]);
  await world.tell([ana, ben, cleo]);
  const last = cleo.key!;
  expect(last).toMatchObject({ by: "ana" });

  world.loses = true;
  // Cleo still has ben's earlier key, which dan knows. Its epoch is below the newest one used, and
  // within 10 seconds of somebody leaving such a key isn't taken up again, so she has none.
  await world.tell([ben, cleo]);
  expect(cleo.key).toBeNull(); // speaks on under the last one meanwhile
  expect(keySlot(ben.key!.keyId)).not.toBe(keySlot(last.keyId));
  world.loses = false;
  world.now += 4000;
  await world.settle();
  expect(cleo.key).toEqual(ben.key);
});

test("keys that got lost are sealed again", async () => {
  const [ana, ben] = [world.add(), world.add()];
  world.loses = true;
  await world.tell([ana, ben]);
  expect(ben.key).toBeNull();
  world.loses = false;
  // The failed send took ben's device off the list of those served, so ana's next tick seals the
  // same key for it again.
  world.now += 4000;
  await world.settle();
  expect(ben.key).toEqual(ana.key);
});

test("nobody but its maker has a say in a call's key", async () => {
  const [ana, ben, eve] = [world.add(), world.add(), world.add()];
  await world.tell([ana, ben]);
  let right = ana.key!;
  // Eve signs in her own name, but says that ana made the key. Its epoch is 5 higher, so it would
  // win if it counted.
  const forge = (keyId?: string) => {
    const key = { ...newCallKey(ana.userId, right.epoch + 5), ...(keyId && { keyId }) };
    return sealCallKey(world.call.callId, key, eve, ben);
  };
  await ben.receive([forge()]);
  expect(ben.key).toEqual(right);
  // Now that eve is in the call, her share from before is opened as well. It counts only as passed
  // on, and ben has a key from ana herself.
  await world.tell([ana, ben, eve]);
  await ben.receive([forge()]);
  expect(ben.key).toEqual(right);
  await world.tell([ana, ben]);
  right = ana.key!;

  // Nor can she keep the right one out by taking its name before it comes.
  ben.restart();
  await ben.receive([forge(right.keyId)]);
  // The new exchange has seen only ana and ben in the call, so eve's share stays unopened, and the
  // ask brings back what ana had sealed.
  await ben.hear(true);
  await world.settle();
  expect(ben.key).toEqual(right);
});

test("no key leaves for a call that runs in the clear, and many go in several frames", async () => {
  const ana = world.add();
  const friend = uuidv7();
  for (let device = 0; device < 95; device++) world.add(friend);
  world.call.e2ee = { on: false, waitingFor: [] };
  await world.tell([ana, world.devices[1]]);
  expect(world.frames).toEqual([]);
  world.call.e2ee = { on: true, waitingFor: [] };
  await ana.hear(true);
  // 95 devices at 40 shares a frame. Ana's own device counts as served from the start.
  expect(world.frames.map(({ length }) => length)).toEqual([40, 40, 15]);
});

test("who comes and leaves while the keeper is out of reach can't open what is said afterwards", async () => {
  const [ana, ben, cleo, dan] = ["ana", "ben", "cleo", "dan"].map((userId) => world.add(userId));
  await world.tell([ana, ben, cleo]);
  ana.isAway = true;
  await world.tell([ana, ben, cleo, dan]);
  const known = dan.key!;
  await world.tell([ana, ben, cleo]);
  // Ben is the first in line after the keeper and may step in after 10 seconds; cleo, the second,
  // would have to wait 20.
  world.now += 10_000;
  await world.settle();
  expect(ben.key!.epoch).toBeGreaterThan(known.epoch);
  expect(cleo.key).toEqual(ben.key);

  ana.isAway = false;
  await ana.hear(true);
  // Ana never heard of dan. Ben's newer key tells her that she may have missed somebody leaving,
  // so as the keeper she makes another, one above his.
  await ana.receive(world.kept.get(ana.deviceId)!);
  await world.settle();
  expect(world.kept.get(dan.deviceId)!.map(({ keyId }) => keyId)).not.toContain(ana.key!.keyId);
  expect([ben.key, cleo.key]).toEqual([ana.key, ana.key]);
});

test("once a call's keeper has left, others stand in for the next one, too", async () => {
  const [ana, ben, cleo, dan] = ["ana", "ben", "cleo", "dan"].map((userId) => world.add(userId));
  await world.tell([ana, ben, cleo]);
  const known = ana.key!;
  ben.isAway = true;
  await world.tell([ben, cleo]);
  // Ana's key went out of use when she left, and ben, now the keeper, makes none. Cleo is next in
  // line, and her turn comes at exactly 10 seconds.
  world.now += 10_000;
  await world.tell([ben, cleo, dan]);
  expect(cleo.key!.epoch).toBeGreaterThan(known.epoch);
  expect(dan.key).toEqual(cleo.key);
});
