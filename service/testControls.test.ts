/*
 * Checks `TestControls` against a service in the same process, on a clock that moves only when a
 * test adds to it. `World` ties the parts together: REST requests go through `ask`, frames through
 * `controls.receive`, and what comes back lands in an array that can be read at once. Work that a
 * rule delays waits in `late` until a test runs it. Each test starts with a new world and a direct
 * chat between ana and ben.
 */
import { beforeEach, expect, test } from "vitest";
import type { AuthResponse } from "../src/model/account";
import { uuidv7 } from "../src/model/ids";
import type { ServerFrame } from "../src/model/serverFrames";
import type { ConversationView } from "../src/model/views";
import { allowPlaying } from "./accounts/invites";
import { setPasswordCost } from "./accounts/passwords";
import { Service } from "./Service";
import { Store } from "./store";
import { TestControls } from "./testControls";
import { ask } from "./testing/ask";

setPasswordCost(2);

/** A world with a time of its own, in which nothing happens but what is asked for. */
class World {
  now = Date.parse("2026-05-01T12:00:00Z");
  readonly store = new Store(null);
  service = new Service(this.store, () => this.now);
  late: (() => void)[] = [];
  controls = this.newControls();

  /**
   * Keeps the store and the clock, but makes new controls too, since the old ones hold on to the
   * old service. Rules, refusals and silences set earlier are gone.
   */
  restart() {
    this.service = new Service(this.store, () => this.now);
    this.controls = this.newControls();
  }

  join(username: string): AuthResponse {
    const device = { platform: "android", name: "Phone", appVersion: "1.7.0" };
    const body = {
      inviteCode: "BV-PLAY-2345",
      username,
      password: "password",
      displayName: username,
      device,
    };
    return ask<AuthResponse>(this.service, "POST /auth/register", { body });
  }

  /**
   * Admits by token first and then by the refusals of `drop`, so a refused phone throws before it
   * has a connection. The `close` callback reads `connection`, which exists only once
   * `service.connect` has returned.
   */
  connect({ token }: AuthResponse, cursor?: { conversationId: string; seq: number }) {
    const frames: ServerFrame[] = [];
    const { misfortunes } = this.controls;
    const asker = this.service.admit({ token });
    misfortunes.admit(asker);
    const link = misfortunes.around(asker, {
      send: (text) => void frames.push(JSON.parse(text)),
      close: () => this.service.disconnect(connection),
    });
    const connection = this.service.connect(asker, link);
    const send = (frame: object) => this.controls.receive(connection, JSON.stringify(frame));
    send({ type: "hello", appVersion: "1.7.0", cursors: cursor ? [cursor] : [] });
    return { frames, send, types: () => frames.map(({ type }) => type) };
  }

  private newControls() {
    return new TestControls(this.service, (_delayMs, work) => void this.late.push(work));
  }
}

let world: World;
let ana: AuthResponse;
let ben: AuthResponse;
let chat: ConversationView;

beforeEach(() => {
  world = new World();
  world.service.change(allowPlaying);
  [ana, ben] = ["ana", "ben"].map((name) => world.join(name));
  const body = { userId: ben.user.id };
  chat = ask<ConversationView>(world.service, "POST /conversations/direct", { token: ana.token, body });
});

/**
 * Each call makes a new `ref` and `id`. To repeat a message after a lost answer, keep the object
 * and send it again.
 */
const message = (text: string) => ({
  type: "message.send",
  ref: uuidv7(),
  id: uuidv7(),
  conversationId: chat.id,
  kind: "text",
  content: { type: "text", text },
  clientTs: "2026-05-01T12:00:00Z",
});

test("the service goes back to where it was saved, and cuts everybody off to let them know", () => {
  const phone = world.connect(ana);
  phone.send(message("kept"));
  world.controls.save();
  phone.send(message("lost"));
  world.join("cleo");
  world.controls.restore();

  phone.send(message("into the void"));
  // "kept" has seq 1 and "lost" had 2, so this cursor is ahead of the restored chat. `restore`
  // closed the old connection, and `lastSeq` staying at 1 shows that what it sent afterwards left
  // no trace.
  const [snapshot, ...rest] = world.connect(ana, { conversationId: chat.id, seq: 2 }).frames;
  expect(snapshot).toMatchObject({
    conversations: [{ lastSeq: 1, lastMessage: { content: { text: "kept" } } }],
  });
  expect(rest.map(({ type }) => type)).toEqual(["sync.done"]);
  expect(world.controls.state({ table: "users" })).toHaveLength(2);
});

test("a phone that returns when the service went back and on starts the chat afresh", () => {
  const phone = world.connect(ana);
  phone.send(message("kept"));
  world.controls.save();
  phone.send(message("lost"));
  world.controls.restore();
  const sender = world.connect(ana);
  for (const text of ["new", "newer"]) sender.send(message(text));

  // After the restore "new" takes seq 2 and "newer" 3. A cursor at 2 may therefore mean the lost
  // message or the new one, and the chat starts afresh each time. A 3 can only come from after the
  // restore, and once it was seen, a 2 is believed as well.
  const resyncs = (seq: number) => {
    const { frames } = world.connect(ben, { conversationId: chat.id, seq });
    return frames.some((frame) => frame.type === "events" && frame.resync === true);
  };
  // Until the phone has gone on, nobody knows whether it has heard.
  expect([resyncs(2), resyncs(2), resyncs(3), resyncs(2)]).toEqual([true, true, false, false]);
});

test("a restarted service knows everybody, and does what came due meanwhile", () => {
  const sendAt = new Date(world.now + 60_000).toISOString();
  const { id, kind, content } = message("later");
  const body = { id, kind, content, sendAt };
  ask(world.service, `POST /conversations/${chat.id}/scheduled`, { token: ana.token, body });
  // Goes a minute past `sendAt`. Moving the clock sends nothing by itself, so `runDue` has to
  // follow.
  world.now += 120_000;
  world.restart();
  world.service.runDue();
  expect(world.connect(ben, { conversationId: chat.id, seq: 0 }).frames).toContainEqual(
    expect.objectContaining({ type: "events", events: [expect.objectContaining({ type: "message.new" })] }),
  );
});

test("rules lose answers and hold frames up, and what follows a late frame waits for it", () => {
  const [sender, reader] = [world.connect(ana), world.connect(ben)];
  world.controls.rule({ match: "message.send", outcome: "lose" });
  world.controls.rule({ match: "event", times: 2, delayMs: 1000 });
  const lost = message("hello");
  sender.send(lost);
  expect(sender.types()).not.toContain("ok");
  sender.send({ type: "ping", t: 1 });
  // No rule names the pong, but it queues behind the late event, because a link delivers in order.
  reader.send({ type: "ping", t: 1 });
  expect(reader.types()).not.toContain("pong");
  for (const arrive of world.late.splice(0)) arrive();
  expect(reader.types().slice(-2)).toEqual(["event", "pong"]);
  // This has the same `ref` and `id` as before. The first sending used up the "lose" rule, so the
  // answer gets through now, and seq 1 shows that the message was not stored twice.
  sender.send(lost);
  expect(sender.frames.at(-1)).toMatchObject({ type: "ok", seq: 1 });

  world.controls.mute({ userId: ben.user.id, forMs: 1000 });
  reader.send({ type: "ping", t: 2 });
  expect(reader.frames.at(-1)).toMatchObject({ type: "pong", t: 1 });
  world.controls.drop({ userId: ben.user.id, refuseMs: 1000 });
  expect(() => world.connect(ben)).toThrow();
  // A refusal holds while its end is later than now, so after exactly 1000 ms ben gets in again.
  world.now += 1000;
  world.connect(ben);
});

test("a phone can be told to start a chat afresh, that a content is gone, or to update", () => {
  const { id, ...rest } = message("hello");
  world.connect(ana).send({ id, ...rest });
  const cursor = { conversationId: chat.id, seq: 0 };
  world.controls.resync(chat.id);
  expect(world.connect(ben, cursor).frames).toContainEqual(
    expect.objectContaining({ resync: true, events: [] }),
  );
  world.controls.wipe(id);
  expect(JSON.stringify(world.connect(ben, cursor).frames)).not.toContain("hello");
  world.controls.minVersion({ version: "1.8.0", message: "Please update" });
  expect(world.connect(ben, cursor).frames).toEqual([
    { type: "error", code: "upgrade_required", message: "Please update" },
  ]);
});

test("long lists come from a seed, with their times in the past", () => {
  // With 3 people the first has 2 others, so two chats are direct and the remaining two become
  // groups. The 300 messages are a minute apart and the last is sent now: 300 minutes before 12:00
  // is 07:00, when the chats begin.
  world.controls.run("seed", { people: 3, chats: 4, messages: 300 });
  const device = { platform: "web", name: "Browser", appVersion: "1.7.0" };
  const body = { username: "p001", password: "password", device };
  const phone = world.connect(ask<AuthResponse>(world.service, "POST /auth/login", { body }));
  const [snapshot] = phone.frames;
  if (snapshot.type !== "snapshot") throw new Error("No snapshot");
  expect(snapshot.conversations.map(({ kind }) => kind).sort()).toEqual([
    "direct",
    "direct",
    "group",
    "group",
  ]);
  for (const { lastMessageAt, createdAt } of snapshot.conversations) {
    expect([lastMessageAt, createdAt]).toEqual(["2026-05-01T12:00:00.000Z", "2026-05-01T07:00:00.000Z"]);
  }
});
