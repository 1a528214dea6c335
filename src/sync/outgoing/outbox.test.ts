/*
 * Runs the outbox against a database in memory, a clock that is moved by hand and a fake socket.
 * Each test gets these afresh, fills the queue with `write` or `queue`, lets the outbox drain and
 * compares `delivered`, the stored messages and what is still queued. An operation's id comes back
 * as the `ref` of its frame, so tests script the service's answers under that id. The tests cover
 * the order of sending, waits after failures, the way over REST, who may read a waiting message,
 * and what a refusal undoes.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { eq } from "drizzle-orm";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { createE2ee } from "../../crypto/core";
import { noteJoining, noteReaders } from "../../crypto/readers";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { conversationMembers, conversations, messages, pins, reactions } from "../../db/schema/chats";
import { chatReaders, sealedReactions } from "../../db/schema/encryption";
import { type OutboxOp, outbox, pendingUploads } from "../../db/schema/queues";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { setApiUrl } from "../../foundation/serverAddress";
import { TransportError } from "../../foundation/transportError";
import type { ClientFrame } from "../../model/clientFrames";
import type { OkFrame } from "../dependencies";
import { enqueueOp } from "../enqueueOp";
import { settled, TestClock } from "../testing/TestClock";
import { wiringOf } from "../wiring";
import { Outbox, type OutboxDependencies } from "./outbox";

const ME = "me";

let db: AppDatabase;
let clock: TestClock;
/** The refs that reached the service, in order. */
let delivered: string[];
/** How the service takes an operation, by its ref; whatever is missing is accepted. */
let answers: Record<string, () => Promise<Partial<OkFrame>> | Partial<OkFrame>>;
/**
 * The outbox holds this same object, so a test can drop or restore the connection by setting
 * `state` while the outbox lives.
 */
let socket: OutboxDependencies["transport"] & { state: string };
let refused: OutboxOp[];

beforeEach(() => {
  db = openDatabase(":memory:").db;
  clock = new TestClock();
  delivered = [];
  answers = {};
  refused = [];
  socket = { state: "open", request: answer };
});

async function answer(frame: ClientFrame): Promise<OkFrame> {
  const ref = String(frame.ref);
  // Awaited before the ref is recorded: an operation that is rejected or never answered doesn't
  // show up in `delivered`.
  const ok = await answers[ref]?.();
  delivered.push(ref);
  return { type: "ok", ref, ...ok };
}

/**
 * By default the app is in use, frames pass unsealed and REST times out. `more` is spread last and
 * so replaces any of these.
 */
function newOutbox(more: Partial<OutboxDependencies> = {}) {
  const nothing = () => {};
  return new Outbox({
    ...{ db, clock, transport: socket, meId: ME, log: nothing },
    ...{ seal: async (frame) => frame, restSend: () => Promise.reject(timeout) },
    ...{ onSending: nothing, onSent: nothing, onRest: nothing },
    ...{ onContentRefused: nothing, onPlanRejected: nothing },
    ...{
      appActive: () => true,
      isCatchingUp: () => false,
      awaitsPicture: () => false,
    },
    serverNow: () => clock.now(),
    onRefused: ({ op }) => refused.push(op),
    ...more,
  });
}

/**
 * Stores the operation without starting the outbox. `now` lets a test give it a time that doesn't
 * fit the order of queueing.
 */
function queue(id: string, chat: string, op: OutboxOp = "message.pin", payload = {}, now = clock.now()) {
  enqueueOp(db, { id, conversationId: chat, op, payload, now });
}

/** A message that waits to be sent; its operation has the same id. */
function write(id: string, { chat = "chat", replyToId = null as string | null, at = clock.now() } = {}) {
  addMessage(id, { chat, status: "pending" });
  queue(id, chat, "message.send", { id, replyToId }, at);
}

/**
 * Stores the message alone. Without a queued operation nothing sends it, which some tests rely on.
 */
function addMessage(id: string, { chat = "chat", status = "sent" as "sent" | "pending" } = {}) {
  const content = { type: "text", text: id };
  db.insert(messages)
    .values({ id, conversationId: chat, senderId: ME, kind: "text", content, clientTs: clock.now(), status })
    .run();
}

function message(id: string) {
  return db.select().from(messages).where(eq(messages.id, id)).get();
}

/**
 * Makes the rejected promise when called. One made up front would be reported as unhandled before
 * the outbox gets to it.
 */
function fails(error: Error) {
  return () => Promise.reject(error);
}

/**
 * `newOutbox` reads this from above, but not before a test runs, and by then it is set.
 */
const timeout = new TransportError("timeout", "No answer");

test("a message goes over REST at once when the app has hung up in the background", async () => {
  socket.state = "closed";
  // The edit stands ahead in the same chat, yet must not keep the photo from going over REST.
  queue("edit", "friends", "message.edit", { messageId: "other", content: {} });
  write("photo", { chat: "friends" });
  const restSend = vi.fn(async () => ({ seq: 1, createdAt: "" }));
  await newOutbox({ restSend }).drain();
  // A closed socket alone isn't enough: while the app is in use, the message waits for a new
  // connection.
  expect(restSend).not.toHaveBeenCalled();
  await newOutbox({ restSend, appActive: () => false }).drain();
  expect(restSend).toHaveBeenCalledWith(expect.objectContaining({ id: "photo" }));
  expect(message("photo")?.status).toBe("sent");

  // Whoever had joined by then may have its key, though this phone only hears of them later.
  await clock.advance(3_600_000);
  const stay = { conversationId: "friends", userId: "carla" };
  db.insert(chatReaders)
    .values({ ...stay, since: clock.now() })
    .run();
  noteJoining(db, "friends", "carla", false);
  // An hour has passed, so the right side is the moment the photo was sent. Carla's own row starts
  // an hour after it, but `toldSince` has to lie before it, so that she counts as somebody who may
  // have the photo's key.
  expect(db.select().from(chatReaders).get()?.toldSince).toBeLessThan(clock.now() - 3_600_000);
});

test("a login page that takes a message for its own doesn't count as the service", async () => {
  socket.state = "closed";
  write("text");
  // Resolves like a success, but with a body that has neither `seq` nor `createdAt`.
  const send = async () => ({ message: "Log in first" }) as never;
  const e2ee = createE2ee({ session: () => null, keys: api.keys });
  // Takes the real `restSend` from the wiring with just the network call replaced, so that its
  // handling of the odd body is tested too.
  const { restSend } = wiringOf(e2ee, { ...api, conversations: { ...api.conversations, send } }, db);
  await newOutbox({ restSend, appActive: () => false }).drain();
  // Marking it as sent would lose the message, as the service never got it.
  expect(message("text")?.status).toBe("pending");
});

test("where no socket comes, a message goes over REST after those written before it", async () => {
  socket.state = "closed";
  // Stands first in the chat, but the messages behind it don't wait for it over REST.
  queue("pin", "family");
  for (const id of ["first", "second", "third"]) write(id, { chat: "family" });
  write("elsewhere", { chat: "friends" });
  const sent: string[] = [];
  const restSend = vi.fn(async ({ id }: { id: string }) => {
    // The count includes the present call, so the second one fails. The first run sends `first`,
    // stops at `second` and must not skip ahead to `third`.
    if (restSend.mock.calls.length === 2) throw timeout;
    sent.push(id);
    return { seq: sent.length, createdAt: "" };
  });
  const box = newOutbox({ restSend, appActive: () => false });
  await box.sendOverRest("third");
  expect(sent).toEqual(["first"]);
  // Goes on with `second`, as `first` has left the queue. The message to the other chat isn't
  // taken along by either run.
  await box.sendOverRest("third");
  expect(sent).toEqual(["first", "second", "third"]);
});

describe("order", () => {
  test("a chat waits for its failed operation, the other chats go on", async () => {
    answers.first = fails(timeout);
    queue("first", "family");
    queue("second", "family");
    queue("other", "friends");
    const box = newOutbox();
    await box.drain();
    expect(delivered).toEqual(["other"]);

    // A new drain before the wait is over takes what is new in other chats, but doesn't try
    // `first` again.
    queue("more", "friends");
    await box.drain();
    expect(delivered).toEqual(["other", "more"]);

    delete answers.first;
    // The first wait ends after 2250 ms. `first` goes then, and `second` right behind it in the
    // same run.
    await clock.advance(2250);
    expect(delivered).toEqual(["other", "more", "first", "second"]);
    expect(db.select().from(outbox).all()).toEqual([]);
  });

  test("a reply goes after its target, even when the phone's clock was put back between them", async () => {
    // By their times alone the order would be `reply to that` (-5000), `reply` (0), `in between`
    // (+1000), `target` (+5000). A reply before its target would point to a message that the
    // service doesn't know yet.
    write("target", { at: clock.now() + 5000 });
    write("reply", { replyToId: "target" });
    write("reply to that", { replyToId: "reply", at: clock.now() - 5000 });
    queue("in between", "chat", "message.pin", {}, clock.now() + 1000);
    await newOutbox().drain();
    expect(delivered).toEqual(["target", "reply", "reply to that", "in between"]);
  });

  test.each([
    ["waits while its target uploads", { status: "pending" as const }, []],
    ["goes when its target was deleted", { deletedAt: 1 }, ["reply"]],
    ["goes when its target was hidden", { hiddenLocally: true }, ["reply"]],
    ["goes when its target failed", { status: "failed" as const }, ["reply"]],
  ])("a reply %s", async (_, change, expected) => {
    addMessage("target", { status: "pending" });
    // The unfinished upload is there in every case, so the change to the target alone decides
    // whether the reply goes.
    db.insert(pendingUploads)
      .values({ id: "file", messageId: "target", localUri: "", mime: "", createdAt: 1 })
      .run();
    db.update(messages).set(change).where(eq(messages.id, "target")).run();
    write("reply", { replyToId: "target" });
    await newOutbox().drain();
    expect(delivered).toEqual(expected);
  });

  test("what is about a film waits until that is uploaded and sent, and the chat goes on", async () => {
    addMessage("film", { status: "pending" });
    const upload = { id: "file", messageId: "film", localUri: "", mime: "", createdAt: 1 };
    db.insert(pendingUploads).values(upload).run();
    queue("reaction", "chat", "reaction.set", { messageId: "film", emoji: "👍" });
    write("reply", { replyToId: "film" });
    // Hangs on the film only through `reply`, so the waiting has to pass along the chain.
    write("reply to that", { replyToId: "reply" });
    write("text");
    const box = newOutbox();
    await box.drain();
    expect(delivered).toEqual(["text"]);

    db.delete(pendingUploads).run();
    // The film's own send is queued last and with a later time, as it is after a real upload. It
    // still has to go before everything that is about it.
    queue("film", "chat", "message.send", { id: "film" }, clock.now() + 1000);
    await box.drain();
    expect(delivered).toEqual(["text", "film", "reaction", "reply", "reply to that"]);
  });

  test("a pending message that nothing will send holds nobody up", async () => {
    // Has neither an upload nor a queued send. A reply that waited for it would wait forever.
    addMessage("stranded", { status: "pending" });
    write("reply", { replyToId: "stranded" });
    await newOutbox().drain();
    expect(delivered).toEqual(["reply"]);
  });

  test("a read mark without an answer holds no message up", async () => {
    // Never settles, so this drain can't be awaited; `settled` lets the pending steps run instead.
    answers.read = () => new Promise(() => {});
    const box = newOutbox();
    queue("read", "family", "read", { seq: 1 });
    void box.drain();
    await settled();
    write("to friends", { chat: "friends" });
    // Shares its chat with the unanswered read mark and must pass it all the same.
    write("to the family", { chat: "family" });
    void box.drain();
    await settled();
    expect(delivered).toEqual(["to friends", "to the family"]);
  });

  test("a plan that the service fails to save holds no message up, and its deletion waits for it", async () => {
    answers = { save: fails(new TransportError("internal", "Out of order")) };
    // The two belong together by the plan: the saving names it in `id`, the deletion in `planId`.
    // The message in the same chat has no part in it and goes on.
    queue("save", "chat", "plan.save", { id: "plan" });
    queue("delete", "chat", "plan.delete", { planId: "plan" });
    write("hello");
    await newOutbox().drain();
    expect(delivered).toEqual(["hello"]);
    answers = {};
    // Longer than the first wait of 2250 ms. The saving is tried again and accepted, and the
    // deletion follows in the same stretch.
    await clock.advance(5000);
    expect(delivered).toEqual(["hello", "save", "delete"]);
  });

  test("only the last read mark of a chat is sent", async () => {
    queue("a", "chat", "read", { seq: 1 });
    queue("b", "other", "read", { seq: 1 });
    // Covers what `a` would say, so `a` is dropped. `b` is about another chat and stays.
    queue("c", "chat", "read", { seq: 2 });
    await newOutbox().drain();
    // Sorted because the order between different chats doesn't matter here.
    expect(delivered.sort()).toEqual(["b", "c"]);
  });
});

describe("failures that pass", () => {
  test("are tried again after growing waits, also when the clock was put back meanwhile", async () => {
    const tries: number[] = [];
    answers.op = () => {
      tries.push(clock.now());
      return Promise.reject(timeout);
    };
    queue("op", "chat");
    await newOutbox().drain();
    // The tries fall at 0, 2250, 6500, 14,750, 31,000, 61,250 and 91,500 ms after the start. That
    // makes seven tries and six waits; the eighth would come at 121,750 ms.
    await clock.advance(100_000);
    const waits = tries.slice(1).map((at, index) => at - tries[index]);
    expect(waits).toEqual([2250, 4250, 8250, 16_250, 30_250, 30_250]);

    // The time planned for the next try now lies more than a day ahead. If the outbox trusted it,
    // the operation would be stuck for that long; instead the drain below makes the eighth try.
    clock.putBack(24 * 3_600_000);
    await newOutbox().drain();
    expect(tries).toHaveLength(8);
  });

  test("a dropped socket costs no wait, but a new connection", async () => {
    answers.op = fails(new TransportError("closed", "Connection lost"));
    queue("op", "chat");
    queue("other", "friends");
    const box = newOutbox();
    // The lost connection ends the whole run: `other` would be accepted, but isn't tried any more.
    await box.drain();
    socket.state = "closed";
    delete answers.op;
    // Long enough for several ordinary waits, yet nothing goes while the socket is closed.
    await clock.advance(60_000);
    expect(delivered).toEqual([]);

    socket.state = "open";
    // One drain over the new connection is enough. A wait left over from the failure would keep
    // `op` back here.
    await box.drain();
    expect(delivered).toEqual(["op", "other"]);
  });

  test("have no reason to wait once there are keys or a connection; a link still waits for its picture", async () => {
    let hasKeys = false;
    const seal = async (frame: ClientFrame) => {
      if (!hasKeys) throw new Error("Set up encryption to send here");
      return frame;
    };
    queue("text", "chat");
    write("link", { chat: "friends" });
    const box = newOutbox({ seal, awaitsPicture: (id) => id === "link" });
    await box.drain();
    // Shorter than the first wait of 2250 ms, so without `retryNow` the text would still be held
    // back below.
    await clock.advance(1000);
    hasKeys = true;
    box.retryNow();
    await settled();
    expect(delivered).toEqual(["text"]);
    // `awaitsPicture` still says yes, so the link goes because its time has run out: it was held
    // at 1000 ms and is through by 5000 ms.
    await clock.advance(4000);
    expect(delivered).toEqual(["text", "link"]);
  });

  test("a message that failed three times goes over REST, socket or not", async () => {
    answers.text = fails(timeout);
    write("text");
    const overRest: unknown[] = [];
    const box = newOutbox({
      restSend: async (sent) => {
        overRest.push(sent);
        return { seq: 9, createdAt: new Date(clock.now()).toISOString() };
      },
    });
    await box.drain();
    // The message fails at 0, 2250 and 6500 ms, which makes three tries over the socket.
    await clock.advance(2250 + 4250);
    // The app counts as in use, and a closed socket would usually make the message wait. After
    // three failures the fourth try, at 14,750 ms, takes REST regardless.
    socket.state = "closed";
    await clock.advance(8250);
    expect(overRest).toEqual([{ id: "text", replyToId: null }]);
    expect(message("text")).toMatchObject({ status: "sent", seq: 9 });
  });

  test("nothing is written after the end", async () => {
    let goOn = () => {};
    // `goOn` does nothing until the outbox has made its request; from then on it releases the
    // answer.
    answers.text = () => new Promise((resolve) => (goOn = () => resolve({ seq: 1 })));
    write("text");
    const box = newOutbox();
    const drained = box.drain();
    // Lets the outbox get as far as the request without any time passing.
    await clock.advance(0);
    box.stop();
    goOn();
    await drained;
    // The late answer accepts the message, but the outbox has been stopped. The message and its
    // operation stay as they were, ready for a later outbox.
    expect(message("text")?.status).toBe("pending");
    expect(db.select().from(outbox).all()).toHaveLength(1);
  });
});

test("a request that gets no answer holds the other chats up only until its time is over", async () => {
  // Accepts connections and never answers a request.
  const silent = createServer(() => {}).listen(0, "127.0.0.1");
  await once(silent, "listening");
  await setApiUrl(`http://127.0.0.1:${(silent.address() as AddressInfo).port}`);
  // Keeps the real function before the spy takes its place. Inside this test the name also hides
  // the `timeout` error from above.
  const { timeout } = AbortSignal;
  // `AbortSignal.timeout` runs on real time and not on the test clock, so any limit is cut to 50
  // ms. The spy still records which limit was asked for.
  const limit = vi.spyOn(AbortSignal, "timeout").mockImplementation(() => timeout(50));
  write("to Ben", { chat: "ben" });
  write("to Cleo", { chat: "cleo" });
  const seal = async (frame: ClientFrame) => {
    // Sealing for Ben makes a real request to the silent server; the one for Cleo needs none.
    if (frame.ref === "to Ben") await api.keys.conversation("ben");
    return frame;
  };
  await newOutbox({ seal }).drain();
  expect(delivered).toEqual(["to Cleo"]);
  // Exactly one request was limited, and to 20 seconds.
  expect(limit.mock.calls).toEqual([[20_000]]);

  limit.mockRestore();
  // The unanswered connection would otherwise keep the server from closing.
  silent.closeAllConnections();
  silent.close();
});

test("a text that waited goes to whose joining the timeline tells, and not to whom a list shows for a moment", async () => {
  // A `cursorSeq` behind `lastSeq` says that an entry of the timeline isn't here yet. It might
  // tell of somebody's joining.
  const chat = { id: "chat", kind: "group" as const, createdAt: 0, updatedAt: 0, cursorSeq: 1, lastSeq: 2 };
  db.insert(conversations).values(chat).run();
  const people = [ME, "ben"].map((userId) => ({ conversationId: "chat", userId, joinedAt: 0 }));
  db.insert(conversationMembers).values(people).run();
  // Notes the two members before anything is written, so that whoever appears later stands out as
  // new.
  noteReaders(db, ["chat"], clock.now());
  for (const id of ["first", "second"]) write(id);
  await clock.advance(1000);
  // Carla appears in the list after the messages were written, and no entry of the timeline has
  // explained her yet.
  db.insert(conversationMembers).values({ conversationId: "chat", userId: "carla", joinedAt: 0 }).run();
  noteReaders(db, ["chat"], clock.now());

  // Gives the frame content in the sealed form without encrypting anything.
  const seal = async (frame: ClientFrame) => ({ ...frame, content: { e2ee: 1 } }) as ClientFrame;
  const box = newOutbox({ seal });
  await box.drain();
  // The missing entry may still explain Carla, so the messages wait and neither go out nor fail.
  expect([delivered, message("first")?.status]).toEqual([[], "pending"]);
  // Her joining is told now, so the waiting texts may go to her as well.
  noteJoining(db, "chat", "carla", false);
  await box.retryNow();
  expect(delivered).toEqual(["first", "second"]);

  write("third");
  await clock.advance(1000);
  db.insert(conversationMembers).values({ conversationId: "chat", userId: "eve", joinedAt: 0 }).run();
  noteReaders(db, ["chat"], clock.now());
  // The timeline is complete and has told of no joining by Eve. Nothing is left to wait for, so
  // `third` fails rather than going out to her.
  db.update(conversations).set({ cursorSeq: 2 }).run();
  await box.drain();
  expect([delivered, message("third")?.status]).toEqual([["first", "second"], "failed"]);

  // What is written now goes to all who are shown, also where the phone's clock was put back.
  write("fourth", { at: clock.now() - 3_600_000 });
  await box.drain();
  expect(delivered).toEqual(["first", "second", "fourth"]);
  // And what waits is older than whoever comes, also where the clock was ahead when it was written.
  write("fifth", { at: clock.now() + 3_600_000 });
  db.insert(conversationMembers).values({ conversationId: "chat", userId: "mallory", joinedAt: 0 }).run();
  noteReaders(db, ["chat"], clock.now());
  await box.drain();
  // By the clock `fifth` is an hour newer than Mallory's appearance, so comparing times alone
  // would let her read it.
  expect(message("fifth")?.status).toBe("failed");
});

test("what is taken back while it is being sealed doesn't go out any more", async () => {
  write("text");
  queue("next", "chat");
  const seal = async (frame: ClientFrame) => {
    // Stands for a person who cancels the message in the middle of the sealing. The outbox has to
    // look at the queue again after `seal`, or it would send a message that is already withdrawn.
    db.delete(outbox).where(eq(outbox.id, "text")).run();
    return frame;
  };
  await newOutbox({ seal }).drain();
  expect(delivered).toEqual(["next"]);
});

describe("refusals", () => {
  // Both errors are final, unlike a timeout. They differ when something was taken back: after
  // `forbidden` it stands again, while after `not_found` the service has nothing that could
  // return.
  const forbidden = new TransportError("forbidden", "No");
  const notFound = new TransportError("not_found", "No");

  // `isUndone` says whether the refusal changes what is shown, `told` which refusals are reported
  // through `onRefused`.
  test.each<[string, OutboxOp, object, Error, { isUndone: boolean; told: OutboxOp[] }]>([
    ["a message shows as failed", "message.send", { id: "text" }, notFound, { isUndone: true, told: [] }],
    [
      "a pin goes",
      "message.pin",
      { messageId: "text", pinned: true },
      forbidden,
      { isUndone: true, told: [] },
    ],
    [
      "an unpinned message stays so",
      "message.pin",
      { messageId: "text", pinned: false },
      forbidden,
      { isUndone: false, told: [] },
    ],
    [
      "an own reaction goes",
      "reaction.set",
      { messageId: "text", emoji: "👍" },
      forbidden,
      { isUndone: true, told: ["reaction.set"] },
    ],
    [
      "a reaction that was taken back stands again",
      "reaction.unset",
      { messageId: "text", emoji: "🎉" },
      forbidden,
      { isUndone: true, told: [] },
    ],
    [
      "a reaction on what the service doesn't have stays away",
      "reaction.unset",
      { messageId: "text", emoji: "🎉" },
      notFound,
      { isUndone: false, told: [] },
    ],
    [
      "a deleted message is back",
      "message.delete",
      { messageId: "text", content: { type: "text", text: "back" } },
      forbidden,
      { isUndone: true, told: ["message.delete"] },
    ],
    [
      "a message that the service doesn't have stays deleted",
      "message.delete",
      { messageId: "text", content: { type: "text", text: "back" } },
      notFound,
      { isUndone: false, told: [] },
    ],
  ])("%s", async (_, op, payload, error, { isUndone, told }) => {
    addMessage("text");
    // With a `seq` this is a message that the service has had, so its refused deletion can be
    // reversed. The test after this table shows the case without one.
    if (op === "message.delete") db.update(messages).set({ seq: 7 }).run();
    db.insert(pins).values({ messageId: "text", conversationId: "chat", pinnedAt: 1 }).run();
    // The 👍 is set beforehand and the 🎉 isn't. A refused 👍 therefore shows by its going, and a
    // refused removal of 🎉 by its coming back.
    db.insert(reactions).values({ messageId: "text", userId: ME, emoji: "👍", createdAt: 1 }).run();
    const shown = () => [message("text"), db.select().from(pins).all(), db.select().from(reactions).all()];
    const before = shown();
    answers.op = fails(error);
    queue("op", "chat", op, payload);
    queue("next", "chat");
    await newOutbox().drain();
    // A refusal drops its operation and doesn't hold up the chat, unlike a failure that passes.
    expect(delivered).toEqual(["next"]);
    expect(refused).toEqual(told);
    if (isUndone) expect(shown()).not.toEqual(before);
    else expect(shown()).toEqual(before);
  });

  test("a message that was deleted before it left leaves no note behind", async () => {
    // Gets no `seq`, which sets it apart from the deletions in the table above.
    addMessage("text");
    answers.op = fails(notFound);
    queue("op", "chat", "message.delete", { messageId: "text", content: { type: "text", text: "back" } });
    await newOutbox().drain();
    // The row is hidden altogether, as the others never saw a message whose deletion would need a
    // note.
    expect(message("text")).toMatchObject({ hiddenLocally: true });
  });

  test("a message that the service has, though its answer got lost, never shows as failed", async () => {
    write("text");
    // The message has come back with its number while its send is still queued. The refusal of the
    // repeated send may clear the queue, but must not touch the status.
    db.update(messages).set({ seq: 7, status: "sent" }).run();
    answers.text = fails(forbidden);
    await newOutbox().drain();
    expect(message("text")?.status).toBe("sent");
    expect(db.select().from(outbox).all()).toEqual([]);
  });

  test("a sealed reaction goes with its sealed copy, and is never taken back in the clear", async () => {
    const reaction = { messageId: "text", userId: ME, emoji: "👍", createdAt: 1 };
    const envelope = { e2ee: 1 as const, sk: "", it: 0, dv: "", n: "", c: "", sg: "" };
    addMessage("text");
    db.insert(reactions).values(reaction).run();
    // The sealed copy belongs to the 👍 by message, person and emoji. If it outlived the refused
    // reaction, it would stand for something that is no longer shown.
    db.insert(sealedReactions)
      .values({ ...reaction, id: "reaction", conversationId: "chat", sealed: envelope })
      .run();
    answers.op = fails(forbidden);
    queue("op", "chat", "reaction.set", { messageId: "text", emoji: "👍" });
    queue("removal", "chat", "reaction.unset", { messageId: "text", emoji: "👍" });
    // There is no sealed copy for the 🎉, so its removal goes out as it is. The removal of the 👍
    // would be accepted too, but is never sent.
    queue("other", "chat", "reaction.unset", { messageId: "text", emoji: "🎉" });
    await newOutbox().drain();
    expect(db.select().from(reactions).all()).toEqual([]);
    expect(db.select().from(sealedReactions).all()).toEqual([]);
    expect([delivered, refused]).toEqual([["other"], []]);
  });

  test.each([{ deletedAt: 1 }, { hiddenLocally: true }])(
    "a reaction on a message with %j is missed by nobody",
    async (gone) => {
      addMessage("text");
      // The person can't see the message any more, so a lost reaction on it isn't worth a report.
      db.update(messages).set(gone).run();
      answers.op = fails(notFound);
      queue("op", "chat", "reaction.set", { messageId: "text", emoji: "👍" });
      await newOutbox().drain();
      expect(refused).toEqual([]);
    },
  );

  // A 401 that comes up while sealing leaves the message waiting, but as REST's answer to the
  // message itself it is final. A 429 or a 500 passes, and a 404 doesn't.
  test.each([
    [401, false, "queued"],
    [404, false, "dropped"],
    [429, false, "queued"],
    [401, true, "dropped"],
    [500, true, "queued"],
  ])("status %i (over REST: %s) leaves the operation %s", async (status, overRest, expected) => {
    write("text");
    // Three attempts send the message over REST at once, without playing through the failures.
    db.update(outbox)
      .set({ attempts: overRest ? 3 : 0 })
      .run();
    // The same error is put where its path meets it: in `restSend` for REST, in `seal` for the
    // socket.
    const fail = fails(new ApiError(status, "code", "No"));
    await newOutbox(overRest ? { restSend: fail } : { seal: fail }).drain();
    expect(db.select().from(outbox).all()).toHaveLength(expected === "queued" ? 1 : 0);
    expect(message("text")?.status).toBe(expected === "queued" ? "pending" : "failed");
  });
});

test("the answer to a message tells how far its chat has come, and from when it disappears", async () => {
  const now = clock.now();
  db.insert(conversations)
    .values({ id: "chat", kind: "direct", createdAt: 1, updatedAt: 1, expireSeconds: 300 })
    .run();
  write("text");
  // A first estimate by the phone's own clock: 300 seconds from writing.
  db.update(messages)
    .set({ expiresAt: now + 300_000 })
    .run();
  answers.text = () => ({ seq: 4, createdAt: new Date(now + 10_000).toISOString() });
  await newOutbox().drain();
  // The time counts from the service's `createdAt`, 10 seconds after writing: 10,000 + 300,000 =
  // 310,000 ms.
  expect(message("text")).toMatchObject({ status: "sent", seq: 4, expiresAt: now + 310_000 });
  // The chat is known to reach 4, but the entries before that haven't been fetched. Moving the
  // cursor as well would skip them.
  expect(db.select().from(conversations).get()).toMatchObject({ cursorSeq: 0, lastSeq: 4 });
});

test.each([
  ["was changed", "2027-01-01T00:00:00.000Z"],
  ["was turned off", null],
])("a message from the background ends as its answer says, where the timer %s", async (_, expiresAt) => {
  const chat = { id: "chat", kind: "direct" as const, createdAt: 1, updatedAt: 1, expireSeconds: 300 };
  db.insert(conversations).values(chat).run();
  write("text");
  // The phone's estimate from its old timer, which the answer has to replace.
  db.update(messages).set({ expiresAt: 300_000 }).run();
  socket.state = "closed";
  const restSend = async () => ({ seq: 4, createdAt: "", expiresAt });
  await newOutbox({ restSend, appActive: () => false }).drain();
  // A null stays null, so the message no longer disappears; a date is compared in milliseconds.
  expect(message("text")).toMatchObject({ status: "sent", expiresAt: expiresAt && Date.parse(expiresAt) });
});
