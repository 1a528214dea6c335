/*
 * Checks the encryption core from end to end, with phones that have databases of their own and
 * talk through one in-memory service. A message goes from send on one phone to receive on another,
 * while its key travels apart, as a share that the receiver takes in at sync. So the order of
 * send, sync and receive in a test decides whether a message opens at once, later or not at all.
 * Failures are put in through the service's beforeRequest hook. The clock is fake, and delays pass
 * only where a test advances it.
 */
import { eq } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import { conversations, messageEdits, messages, reactions } from "../db/schema/chats";
import { outbox } from "../db/schema/queues";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { TransportError } from "../foundation/transportError";
import { uuidv7 } from "../model/ids";
import { TestClock } from "../sync/testing/TestClock";
import { TestTransport, testEngine } from "../sync/testing/testEngine";
import { createE2ee } from "./core";
import { forgetReplacedIdentities, pinIdentity } from "./identityPins";
import { toB64 } from "./primitives";
import { removalOf } from "./sealedReactions";
import { isEnvelope } from "./senderKeys";
import { TestPhone, TestService } from "./testing/phones";

const HELLO = { type: "text", text: "hello" };

let service: TestService;
let ana: TestPhone;
let ben: TestPhone;
let chat: string;

beforeEach(() => {
  vi.useFakeTimers();
  service = new TestService();
  [ana, ben] = [new TestPhone(service), new TestPhone(service)];
  // Nothing is sealed in this chat when a test begins. Several tests count on that, since a chat's
  // first sealed message changes what may go out in the clear afterwards.
  chat = service.newChat(ana, ben);
  // Vitest runs a function returned from beforeEach as the cleanup after the test, so fake timers,
  // a stubbed fetch and spies don't reach the next one.
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  };
});

/**
 * Takes the place of whatever hook was set. Requests of other names pass and leave it armed; the
 * first one of this name disarms it before throwing, so that a repeated request succeeds.
 */
function failOnce(name: string, error: Error) {
  service.beforeRequest = (request) => {
    if (request !== name) return;
    service.beforeRequest = () => {};
    throw error;
  };
}

// The sends start without waiting for each other. The first fails while handing out the key and
// must neither block the queue nor use up a position: the two that follow get iterations 0 and 1,
// not 1 and 2.
test("messages of one chat are sealed one after another, also after a failure", async () => {
  failOnce("keys.share", new TransportError("closed", "Connection lost"));
  const sends = await Promise.allSettled([ana.send(chat), ana.send(chat), ana.send(chat)]);
  expect(sends.map((send) => send.status)).toEqual(["rejected", "fulfilled", "fulfilled"]);
  const sent = sends.flatMap((send) => (send.status === "fulfilled" ? send.value : []));
  expect(sent.map((message) => message.content.it)).toEqual([0, 1]);
  await ben.sync();
  // reverse() turns the array around in place. Ben therefore opens iteration 1 before iteration 0,
  // and sent[0] on the next line is the later message.
  expect(sent.reverse().map((message) => ben.receive(message))).toEqual([HELLO, HELLO]);
  expect(ana.core.openOwn(ana.db, sent[0])).toEqual(HELLO);
});

// A person without keys would keep a chat in the clear that was never sealed. Here a sealed
// message went before, so the chat stays sealed with that person in it.
test("a sealed chat gets nothing in the clear, whatever the phone or the chat lacks", async () => {
  const sealed = await ana.send(chat);
  const own = { ...sealed, content: HELLO };
  ana.receive(own);
  service.addPerson(chat, service.newAccount()); // somebody without keys
  ana.core.forgetPlan(chat);
  expect(isEnvelope((await ana.send(chat)).content)).toBe(true);

  const frames = [
    { ...own, type: "message.send" as const },
    { type: "message.edit" as const, messageId: own.id, content: HELLO },
    { type: "reaction.set" as const, messageId: own.id, emoji: "👍" },
  ];
  // The frames are refused with differing endings, hence the pattern for the beginning alone.
  // Sending, editing and reacting are all tried, as each could carry words or an emoji out by
  // itself.
  const refusesAll = async () => {
    for (const frame of frames)
      await expect(ana.core.sealFrame(frame)).rejects.toThrow(/^Set up encryption to/);
    await expect(ana.core.sealsMedia(chat)).rejects.toThrow("Set up encryption to send here");
  };
  const { session } = ana;
  ana.session = null;
  await refusesAll();
  // The session comes back before the binding goes, so the second round is refused for want of the
  // binding alone.
  ana.session = session;
  ana.core.bindE2ee(null);
  await refusesAll();
});

// A missing session has two meanings. If the service lists an identity key for the account,
// sending is refused until the keys are here; if it lists none, the chat is simply a plain one.
test("without keys here, an account that has some elsewhere sends nothing in the clear", async () => {
  const { session } = ana;
  ana.session = null;
  await expect(ana.send(chat)).rejects.toThrow("Set up encryption to send here");
  await expect(ana.core.sealsMedia(chat)).rejects.toThrow("Set up encryption to send here");
  ana.session = session;
  expect(isEnvelope((await ana.send(chat)).content)).toBe(true);

  // The service's record has to be emptied along with the phone's session. With only the session
  // gone, Ben would be refused as Ana was above.
  service.accounts.get(ben.userId)!.identityKey = null;
  ben.session = null;
  const other = service.newChat(ana, ben);
  expect((await ben.send(other)).content).toEqual(HELLO);
});

test("keys that were replaced elsewhere are reported, and seal nothing any more", async () => {
  const onStaleKeys = vi.fn();
  ana.binding.onStaleKeys = onStaleKeys;
  // The service now lists a well-formed key for Ana that isn't the one in her session, which is
  // how a new setup on another phone looks from here.
  service.accounts.get(ana.userId)!.identityKey = service.accounts.get(ben.userId)!.identityKey;
  await expect(ana.send(chat)).rejects.toMatchObject({ code: "stale-keys" });
  expect(onStaleKeys).toHaveBeenCalledOnce();
});

test("a text with the members of an envelope is sealed like any other", async () => {
  const { content } = await ana.send(chat);
  // Spreading the envelope over the text makes it look sealed already. If the core went by those
  // members and passed it through, the words would leave readable beside them.
  const forwarded = await ana.send(chat, { ...HELLO, ...content });
  expect(forwarded.content).not.toHaveProperty("text");
  await ben.sync();
  // The opened content keeps the extra members, so it is matched against HELLO and not compared as
  // equal.
  expect(ben.receive(forwarded)).toMatchObject(HELLO);
});

test("who came and left doesn't read on, although the answer to handing them the key was lost", async () => {
  await ana.send(chat);
  const carla = new TestPhone(service);
  service.addPerson(chat, carla.userId);
  const take = service.take.bind(service);
  // The real take runs before the error is thrown, so the service has the frame although Ana's
  // phone sees a timeout. Carla has to count as a holder of the key from then on, or her leaving
  // wouldn't bring a new one.
  vi.spyOn(service, "take").mockImplementationOnce(async (from, frame) => {
    await take(from, frame);
    throw new TransportError("timeout", "No answer");
  });
  await expect(ana.send(chat)).rejects.toThrow("No answer");
  service.setPeople(chat, [ana.userId, ben.userId]);
  const later = await ana.send(chat);
  await carla.sync();
  expect(carla.receive(later)).toBeNull();
});

test("a chat that was never sealed stays in the clear until everybody has keys", async () => {
  const carla = service.newAccount();
  service.addPerson(chat, carla);
  expect((await ana.send(chat)).content).toEqual(HELLO);
  // The answer for files has to agree with the one for text, or a file would be sealed whose key
  // then has no sealed message to travel in.
  expect(await ana.core.sealsMedia(chat)).toBe(false);
});

test("words into a chat that the phone hasn't heard of wait until it knows for whom", async () => {
  const isChat = eq(conversations.id, chat);
  const row = ana.db.select().from(conversations).where(isChat).get()!;
  // Only Ana's own row goes; the service still knows the chat and its people. The send is refused
  // with "behind" rather than sealed for a guessed circle, and works as soon as the row is back.
  ana.db.delete(conversations).where(isChat).run();
  await expect(ana.send(chat)).rejects.toMatchObject({ code: "behind" });
  ana.db.insert(conversations).values(row).run();
  const sent = await ana.send(chat);
  await ben.sync();
  expect(ben.receive(sent)).toEqual(HELLO);
});

test.each(["viewonce", "image"] as const)(
  "the key to a sealed file never goes out in the clear: %s",
  async (kind) => {
    const attachments = [{ blobId: uuidv7(), mime: "image/jpeg", key: "key", nonce: "nonce" }];
    const content = { type: kind, attachments };
    const send = () =>
      ana.core.sealFrame({
        ...{ type: "message.send", id: uuidv7(), conversationId: chat, kind, content },
        clientTs: "2026-01-01T00:00:00.000Z",
      });
    // At this point the file would be sealed, and its key and nonce sit in the content. Then
    // somebody without keys joins before the message leaves. A text could now go out in the clear,
    // as the chat was never sealed, but this content would give the file away and must fail.
    expect(await ana.core.sealsMedia(chat)).toBe(true);
    service.addPerson(chat, service.newAccount()); // somebody without keys
    ana.core.forgetPlan(chat);
    await expect(send()).rejects.toThrow(TransportError);
  },
);

test("who leaves can't read on, and who comes can't read back", async () => {
  const carla = new TestPhone(service);
  const before = await ana.send(chat);
  // Ben is exchanged for Carla in one step. The next message needs a key that Ben doesn't hold,
  // and Carla gets that key but not the one before it.
  service.setPeople(chat, [ana.userId, carla.userId]);
  ana.core.forgetPlan(chat);
  const after = await ana.send(chat);
  await Promise.all([ben.sync(), carla.sync()]);
  expect([ben.receive(before), ben.receive(after)]).toEqual([HELLO, null]);
  expect([carla.receive(before), carla.receive(after)]).toEqual([null, HELLO]);

  // Ben comes back: the key in use opens from here on, and asking for the rest gives no more.
  service.addPerson(chat, ben.userId);
  ana.core.forgetPlan(chat);
  const again = await ana.send(chat);
  await ben.sync();
  expect(ben.receive(again)).toEqual(HELLO);
  // Ben asks for the key of the message he missed, and Ana's phone answers at its sync. He is a
  // member again, yet what he gets must not reach back to the time he was away, so the stored
  // message stays unreadable.
  await ben.core.askForKeys();
  await ana.sync();
  await ben.sync();
  expect(stored(ben, after.id)?.undecryptable).toBe(true);
});

test("who starts over can read the answer to their first words", async () => {
  await ana.send(chat);
  await ana.send(chat); // the keys fetched for this one would do for half a minute
  // One second leaves the keys fetched for Ben well within their half minute. Ana's answer can
  // open only if his new words make her phone give up the old ones before that time is over.
  vi.advanceTimersByTime(1000);
  // The service forgets Ben's identity and devices first; the new phone then takes over the same
  // user id with keys of its own.
  service.accounts.set(ben.userId, { identityKey: null, devices: [] });
  const anew = new TestPhone(service, { userId: ben.userId });
  anew.addChat(chat, "group");
  service.setPeople(chat, [ana.userId, ben.userId]);
  await anew.send(chat);
  await ana.sync();
  const answer = await ana.send(chat);
  await anew.sync();
  expect(anew.receive(answer)).toEqual(HELLO);
});

test("somebody who leaves while the key goes out gets no message sealed with it", async () => {
  // The hook stays armed during the whole send, so a key made anew within it would be retired at
  // its share as well. The send has to fail instead of going out with a retired key.
  service.beforeRequest = (name) => {
    if (name === "keys.share") ana.core.retireOwnKeys(ana.db, chat);
  };
  await expect(ana.send(chat)).rejects.toThrow();
  service.beforeRequest = () => {};
  // Iteration 0 shows a key at its beginning: the failed send used up no position.
  expect((await ana.send(chat)).content.it).toBe(0);
});

test.each([
  new ApiError(0, "network", ""),
  new ApiError(401, "unauthorized", ""),
  new ApiError(429, "rate_limited", ""),
  new ApiError(500, "internal", ""),
])("a key share that can't be checked now ($status) comes again", async (error) => {
  const message = await ana.send(chat);
  failOnce("user", error);
  await ben.sync();
  // A share that is confirmed is gone from the service. Confirming it after a passing error would
  // lose the key, so it must still be there for the next sync.
  expect(service.shares.get(ben.deviceId)).toHaveLength(1);
  expect(ben.receive(message)).toBeNull();
  await ben.sync();
  expect(service.shares.get(ben.deviceId)).toEqual([]);
  // The message was received once, while its key was missing. The second sync opens the stored row
  // by itself.
  expect(stored(ben, message.id)?.content).toEqual(HELLO);
});

test("shares wait until this device has keys, and a change of keys confirms none of them", async () => {
  const message = await ana.send(chat);
  const { session } = ben;
  ben.session = null;
  await ben.sync();
  expect(ben.receive(message)).toBeNull();

  ben.session = session;
  service.beforeRequest = (name) => {
    // A copy with the same keys is enough: a job compares sessions by object identity, so it no
    // longer counts as current and may not confirm what it fetched.
    if (name === "user") ben.session = { ...session! };
  };
  await ben.core.receiveEarlyShares();
  expect(service.shares.get(ben.deviceId)).toHaveLength(1);
  service.beforeRequest = () => {};
  await ben.sync();
  expect(stored(ben, message.id)?.content).toEqual(HELLO);
});

test.each(["before its keys are taken in", "meanwhile, as the sync ends"])(
  "the last words of who starts over open also where a Moment shows that %s",
  async (time) => {
    const carla = new TestPhone(service);
    await ana.send(chat);
    await ben.sync();
    // Ben's phone doesn't know Carla yet, so the coming sync has to make a "user" request. That is
    // the moment at which the hook below changes Ana's identity.
    await carla.send(service.newChat(carla, ben)); // whom Ben's phone has to ask for first
    const [last, late] = [
      await ana.send(service.newChat(ana, ben)),
      await ana.send(service.newChat(ana, ben)),
    ];
    // Keeps back the newest share, the one for `late`, so that it can arrive after the sync in
    // which Ana's change of identity became known.
    const held = service.shares.get(ben.deviceId)!.pop()!;
    service.accounts.set(ana.userId, { identityKey: null, devices: [] });
    const { identity } = new TestPhone(service, { userId: ana.userId }).session!;
    const learn = () => pinIdentity(ben.db, ana.userId, toB64(identity.publicKey));
    if (time.startsWith("before")) learn();
    // Shares that were already waiting when the sync began are still accepted under Ana's old key,
    // even if the new one is pinned and the old one cleared away halfway through.
    service.beforeRequest = (name) => {
      if (name !== "user") return;
      learn();
      forgetReplacedIdentities(ben.db);
    };
    await ben.sync();
    expect(ben.receive(last)).toEqual(HELLO);

    // After the sync, nobody speaks for her with the old key.
    service.shares.set(ben.deviceId, [held]);
    await ben.sync();
    expect(ben.receive(late)).toBeNull();
  },
);

test("a sender whose identity key was malformed once is heard again", async () => {
  // A single base64 character doesn't make up even one byte, so no real key can equal it. Such a
  // pin must give way to a proper key instead of shutting the sender out.
  pinIdentity(ben.db, ana.userId, "A");
  const message = await ana.send(chat);
  await ben.sync();
  expect(ben.receive(message)).toEqual(HELLO);
});

test("a missing key is asked for until the service takes the request", async () => {
  const message = await ana.send(chat);
  service.shares.clear();
  ben.receive(message);
  // An envelope may name any device; the service refuses what isn't one.
  ben.receive({ ...message, id: uuidv7(), content: { ...message.content, dv: "no device" } });
  failOnce("keys.request", new TransportError("closed", "Not connected"));
  // The phone asks by itself within this time and runs into the prepared failure. The wish has to
  // outlast that, for askForKeys to send it again below.
  await vi.advanceTimersByTimeAsync(1500);
  expect(service.requests.size).toBe(0);

  await ben.core.askForKeys();
  await ana.sync();
  await ben.sync();
  expect(stored(ben, message.id)?.content).toEqual(HELLO);
});

// The request goes out within the first 1.5 seconds. A retry at 9 minutes and 1.5 seconds comes
// too early and sends nothing; one at 10 minutes and 1.5 seconds asks again. The minute between
// them shows that time alone doesn't repeat the request.
test("a key that nobody sends is asked for again after ten minutes", async () => {
  const message = await ana.send(chat);
  const asked = () => service.frames.filter((frame) => frame.type === "keys.request").length;
  service.shares.clear();
  ben.receive(message);
  await vi.advanceTimersByTimeAsync(1500);
  await vi.advanceTimersByTimeAsync(9 * 60_000);
  ben.core.retryUndecryptable(ben.db);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked()).toBe(1);
  ben.core.retryUndecryptable(ben.db);
  await vi.advanceTimersByTimeAsync(1500);
  expect(asked()).toBe(2);
});

test("the next account doesn't ask for what the last one missed", async () => {
  const message = await ana.send(chat);
  service.shares.clear();
  ben.receive(message);
  // The binding goes before the delayed request has left. Neither the timer nor a later askForKeys
  // may bring it up again, even though the same binding returns.
  ben.core.bindE2ee(null);
  ben.core.bindE2ee(ben.binding);
  await vi.advanceTimersByTimeAsync(1500);
  await ben.core.askForKeys();
  expect(service.frames.filter((frame) => frame.type === "keys.request")).toEqual([]);
});

test("a keys request that gets no answer holds up the other chats for twenty seconds, not for good", async () => {
  const silent = service.newChat(ana, ben);
  const keys = await service.keysFor(ana.userId).conversation(chat);
  // The platform's own AbortSignal.timeout doesn't follow the fake clock. This one is built on
  // setTimeout, which does, so the twenty seconds pass when the test advances them.
  vi.spyOn(AbortSignal, "timeout").mockImplementation((ms) => {
    const controller = new AbortController();
    setTimeout(() => controller.abort(), ms);
    return controller.signal;
  });
  // Keys for `chat` are answered at once. A request for `silent` settles only when its signal
  // aborts, so without a time limit it would stay pending.
  vi.stubGlobal("fetch", (address: string, { signal }: RequestInit) => {
    if (!address.includes(silent)) return Promise.resolve(Response.json(keys));
    return new Promise((_, reject) => signal?.addEventListener("abort", reject));
  });
  const core = createE2ee({ session: () => ana.session, keys: api.keys });
  core.bindE2ee(ana.binding);
  const transport = new TestTransport("open");
  const clock = new TestClock(Date.now());
  const { engine } = testEngine({ db: ana.db, clock, meId: ana.userId, transport, seal: core.sealFrame });
  // The silent chat is queued first, so the other message would wait behind it if the queue were
  // held up for good.
  for (const conversationId of [silent, chat]) {
    engine.sendMessage({ conversationId, kind: "text", content: HELLO });
  }
  await vi.advanceTimersByTimeAsync(20_000);
  expect(transport.requests).toMatchObject([{ type: "message.send", conversationId: chat }]);
});

test("one refused key request doesn't keep back the others", async () => {
  const left = service.newChat(ana, ben);
  const [lost, message] = [await ana.send(left), await ana.send(chat)];
  service.shares.clear();
  ben.receive(lost);
  ben.receive(message);
  // Refuses a whole frame as soon as one of its requests is for `left`. The request for `chat`
  // therefore reaches the service only in a frame without the refused one.
  service.beforeRequest = () => {
    const frame = service.frames.at(-1);
    const isRefused =
      frame?.type === "keys.request" && frame.requests.some((one) => one.conversationId === left);
    if (isRefused) throw new TransportError("forbidden", "Not a member");
  };
  await ben.core.askForKeys();
  expect(service.requests.get(ana.deviceId)).toMatchObject([{ conversationId: chat }]);
});

test("a poll's edit that opens late changes no more than one that opened at once", async () => {
  const options = ["Yes", "No"].map((text, index) => ({ id: `o${index}`, text }));
  const poll = { type: "poll", question: "Tonight?", options, multiple: false };
  const message = await ana.send(chat, poll);
  ana.receive({ ...message, content: poll });
  // The edit changes the question and also turns the options around. Only the question may take
  // effect: the stored poll keeps o0 before o1, although the edit has o1 first.
  const edit = { ...poll, question: "Tomorrow?", options: [...options].reverse() };
  const frame = await ana.core.sealFrame({ type: "message.edit", messageId: message.id, content: edit });
  ben.receive({ ...message, content: "content" in frame ? (frame.content as typeof poll) : {} });
  // Puts Ben's phone in the state of having an edit it can't read yet, with the first poll in its
  // history. That earlier version is what the late edit can be measured against.
  ben.db.insert(messageEdits).values({ messageId: message.id, content: poll }).run();
  ben.db.update(messages).set({ editedAt: Date.now() }).run();
  await ben.sync();
  expect(stored(ben, message.id)?.content).toEqual({ ...poll, question: "Tomorrow?" });
});

test("a sealed reaction shows, is replaced under its id, and goes", async () => {
  const message = await ana.send(chat);
  ana.receive({ ...message, content: HELLO });
  const set = { type: "reaction.set", messageId: message.id, emoji: "poll:a" } as const;
  const frames = [await ana.core.sealFrame(set), await ana.core.sealFrame(set)];
  const [first, second] = frames.map((frame) => (frame.type === "reaction.sealed.set" ? frame : null));
  // Sealing the same reaction twice gives one id, so the later one replaces the earlier and a
  // single id in the removal covers both. The emoji is sealed, but the frame still marks a poll
  // answer as such.
  expect(second).toMatchObject({ reactionId: first?.reactionId, answer: true });

  await ben.sync();
  const reaction = { conversationId: chat, messageId: message.id, userId: ana.userId, createdAt: 1 };
  ben.core.receiveSealedReaction(ben.db, { ...reaction, id: second!.reactionId, sealed: second!.sealed });
  expect(ben.db.select().from(reactions).all()).toMatchObject([{ emoji: "poll:a", userId: ana.userId }]);

  const unset = await ana.core.sealFrame({ ...set, type: "reaction.unset" });
  expect(unset).toMatchObject({ type: "reaction.sealed.unset", reactionIds: [first?.reactionId] });
});

test.each(["after", "before"])(
  "a reaction taken back %s it was sealed is never named, though its message is gone by then",
  async (when) => {
    const message = await ana.send(chat);
    ana.receive({ ...message, content: HELLO });
    const reaction = { messageId: message.id, emoji: "👍" };
    const takeBack = () => {
      const payload = removalOf(ana.db, message.id, ana.userId, "👍");
      ana.db
        .insert(outbox)
        .values({ id: uuidv7(), conversationId: chat, op: "reaction.unset", payload, createdAt: 1 })
        .run();
    };
    if (when === "before") takeBack();
    const set = await ana.core.sealFrame({ type: "reaction.set", ...reaction });
    if (when === "after") takeBack();

    ana.db.update(messages).set({ deletedAt: 1 }).run();
    // With "before", the removal was queued when the reaction had no id yet. The row is read back
    // only now, after sealing, so that an id added to it meanwhile is used.
    const queued = ana.db.select().from(outbox).get()!;
    const removal = await ana.core.sealFrame({ type: "reaction.unset", ...reaction, ...queued.payload });
    const reactionIds = [set.type === "reaction.sealed.set" && set.reactionId];
    // The whole frame is compared, so an emoji left in it would fail the test. The id has to be
    // found although the message is already marked as deleted.
    expect(removal).toEqual({ type: "reaction.sealed.unset", messageId: message.id, reactionIds });
  },
);

test("in a sealed chat the service can't ask for reactions in the clear", async () => {
  service.sealsReactions = false;
  const id = uuidv7();
  // The message is borrowed from a chat with Ana alone and filed under `chat`. That gives her
  // something to react to there without anything having been sealed in `chat`.
  ana.receive({ ...(await ana.send(service.newChat(ana))), id, conversationId: chat, content: HELLO });
  const set = { type: "reaction.set", messageId: id, emoji: "👍" } as const;
  expect(await ana.core.sealFrame(set)).toEqual(set);
  // The service's setting stays as it was; one sealed message in the chat is enough to overrule
  // it.
  await ana.send(chat);
  expect((await ana.core.sealFrame(set)).type).toBe("reaction.sealed.set");
});

/**
 * Reads the row as it is saved now, which shows what a later sync made of a message that receive
 * couldn't open. Undefined if the phone has no such message.
 */
function stored(phone: TestPhone, messageId: string) {
  return phone.db.select().from(messages).where(eq(messages.id, messageId)).get();
}
