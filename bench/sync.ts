import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { eq } from "drizzle-orm";
import { logIn, startService } from "../service/testing/people";
import { createE2ee, type E2ee } from "../src/crypto/core";
import { TestPhone, TestService } from "../src/crypto/testing/phones";
import { type AppDatabase, handleOver } from "../src/db/handle";
import { openDatabase, prepareConnection } from "../src/db/openDatabase";
import { conversations, messages } from "../src/db/schema/chats";
import { api } from "../src/foundation/endpoints";
import type { ConversationEvent } from "../src/model/events";
import { uuidv7 } from "../src/model/ids";
import type { ServerFrame } from "../src/model/serverFrames";
import type { SocketEvents } from "../src/platform/contracts";
import { openConnection } from "../src/platform/database";
import type { DatabaseConnection } from "../src/platform/databaseContract";
import { sockets } from "../src/platform/sockets";
import { systemClock } from "../src/sync/clock";
import type { SyncDependencies } from "../src/sync/dependencies";
import { SyncEngine } from "../src/sync/engine";
import { conversationView, isoAt, memberView, messageView, snapshotFor } from "../src/sync/testing/records";
import { testDependencies } from "../src/sync/testing/testDependencies";
import { TestTransport } from "../src/sync/testing/testEngine";
import { SocketTransport } from "../src/sync/transport";
import { report } from "./report";

const CHATS = 200;
const MISSED = 10_000;
const FRAME_MS = 16;
const SENDS = 200;
const SEND_MARGIN_MS = 10;
const MANY = 50_000;
const PAGE = 200;
const ALLOWED_GROWTH_MB = 5;

type NewMessage = Extract<ConversationEvent, { type: "message.new" }>;

export async function main() {
  await catchUp("sealed");
  await catchUp("clear");
  await sendOverLoopback();
  await applyForever();
}

/** From "hello" to "sync.done", against opening and inserting the same messages alone. */
async function catchUp(kind: "sealed" | "clear") {
  const service = new TestService();
  const [sender, receiver] = [new TestPhone(service), new TestPhone(service)];
  const chats = Array.from({ length: CHATS }, () => service.newChat(sender, receiver));
  const pages: NewMessage[][] = [];
  for (const chat of chats) pages.push(await missedIn(chat, sender, kind));

  const stopwatch = new Stopwatch();
  const db = stopwatch.database();
  db.insert(conversations)
    .values(chats.map((id) => ({ id, kind: "group" as const, createdAt: 0, updatedAt: 0 })))
    .run();
  const bind = () => receiver.core.bindE2ee({ ...receiver.binding, db }); // also forgets how far it has opened
  bind();
  await receiver.core.receiveShares(service.shares.get(receiver.deviceId) ?? []);

  const all = pages.flat();
  const openMs = timed(() => {
    for (const { message } of all) receiver.core.openContent(db, message);
  });
  const insertMs = timed(() => insertBare(all));
  bind();

  const views = pages.map((events, index) => {
    const members = [memberView(sender.userId), memberView(receiver.userId)];
    const { message: lastMessage } = events.at(-1)!;
    return conversationView({ id: chats[index], lastSeq: events.length, lastMessage, members });
  });
  const frames: ServerFrame[] = [
    { type: "snapshot", ...snapshotFor(receiver.userId, { conversations: views }) },
    ...pages.map((events, index) => {
      return { type: "events" as const, conversationId: chats[index], events, hasMore: false };
    }),
    { type: "sync.done" },
  ];
  const texts = frames.map((frame) => JSON.stringify(frame));
  stopwatch.reset();
  const { ms, holdUpMs } = await connect(texts, {
    ...{ db, clock: systemClock, meId: receiver.userId },
    e2ee: stopwatch.opening(receiver.core),
  });

  report({ name: `Catch up on ${MISSED} ${kind} messages`, ms, floorMs: openMs + insertMs, goal: 2 });
  report({ name: "… of it in SQLite", ms: stopwatch.sqliteMs });
  report({ name: "… of it opening them", ms: stopwatch.openingMs });
  report({ name: "… of it the rest", ms: ms - stopwatch.sqliteMs - stopwatch.openingMs });
  report({ name: "… screen held up at a time (19 of 20)", ms: holdUpMs, limitMs: FRAME_MS });
}

async function missedIn(chat: string, sender: TestPhone, kind: "sealed" | "clear"): Promise<NewMessage[]> {
  const events: NewMessage[] = [];
  for (let seq = 1; seq <= MISSED / CHATS; seq++) {
    const content = { type: "text", text: textOf(seq) };
    const sent = kind === "sealed" ? await sender.send(chat, content) : { id: uuidv7(), content };
    events.push(newMessage(chat, seq, sender.userId, sent));
  }
  return events;
}

function newMessage(
  conversationId: string,
  seq: number,
  senderId: string,
  sent: Pick<NewMessage["message"], "id" | "content">,
): NewMessage {
  const { id, content } = sent;
  const message = messageView({ id, conversationId, seq, senderId, content });
  return { type: "message.new", conversationId, seq, actorId: senderId, createdAt: isoAt(0), message };
}

/** A phone that comes back, with a socket that brings the whole answer to its "hello". */
async function connect(
  texts: string[],
  dependencies: Pick<SyncDependencies, "db" | "clock" | "meId" | "e2ee">,
) {
  let events: SocketEvents | undefined;
  const transport = new SocketTransport({
    ...{ url: () => "", token: "", clock: systemClock },
    openSocket(_url, _headers, given) {
      events = given;
      return { send() {}, close() {} };
    },
  });
  const engine = new SyncEngine(testDependencies({ ...dependencies, transport }));
  engine.start();
  const turns: number[] = [];
  global.gc?.(); // or what this bench has made so far is cleared away in the phone's time
  const startedAt = performance.now();
  let turnAt = startedAt;
  const nextTurn = async () => {
    await new Promise((resolve) => setImmediate(resolve));
    turns.push(performance.now() - turnAt);
    turnAt = performance.now();
  };
  events?.onOpen();
  for (const text of texts) {
    events?.onMessage(text);
    await nextTurn();
  }
  while (engine.state !== "synced") await nextTurn();
  const ms = performance.now() - startedAt;
  engine.stop();
  const long = turns.filter((turn) => turn > 1).sort((a, b) => a - b);
  return { ms, holdUpMs: long[Math.floor(long.length * 0.95)] ?? 0 };
}

/** Tells how long a phone was busy with what. */
class Stopwatch {
  sqliteMs = 0;
  /** With the keys that are read for it. */
  openingMs = 0;
  private isOpening = false;

  reset() {
    this.sqliteMs = 0;
    this.openingMs = 0;
  }

  database(): AppDatabase {
    const connection = openConnection(":memory:");
    const db = handleOver(() => watched);
    const watched = {
      ...connection,
      run: (sql: string, params: readonly unknown[], rows: "lists" & "named") => {
        const startedAt = performance.now();
        const outcome = connection.run(sql, params, rows);
        if (!this.isOpening) this.sqliteMs += performance.now() - startedAt;
        return outcome;
      },
    } as DatabaseConnection;
    prepareConnection(connection, db);
    return db;
  }

  opening(core: E2ee): E2ee {
    return {
      ...core,
      openContent: (...message) => {
        this.isOpening = true;
        const startedAt = performance.now();
        const opened = core.openContent(...message);
        this.openingMs += performance.now() - startedAt;
        this.isOpening = false;
        return opened;
      },
    };
  }
}

/** The rows that each message needs, by the statements alone: its own and the one it is found by. */
function insertBare(events: NewMessage[]) {
  const connection = openConnection(":memory:");
  prepareConnection(
    connection,
    handleOver(() => connection),
  );
  const columns = "id, conversation_id, sender_id, seq, kind, content, client_ts, server_ts, encrypted";
  for (const [index, { message }] of events.entries()) {
    const { id, conversationId, senderId, seq } = message;
    const text = textOf(seq);
    const content = JSON.stringify({ type: "text", text });
    if (seq === 1) connection.exec(index === 0 ? "begin" : "commit; begin"); // a transaction for each chat
    const values = [id, conversationId, senderId, seq, "text", content, 1, 1, 1];
    connection.run(`insert into messages (${columns}) values (?, ?, ?, ?, ?, ?, ?, ?, ?)`, values, "lists");
    const found = [index + 1, id, conversationId, text];
    connection.run(
      "insert into messages_fts (rowid, message_id, conversation_id, body) values (?, ?, ?, ?)",
      found,
      "lists",
    );
  }
  connection.exec("commit");
  connection.close();
}

/** From `sendMessage` until the phone shows it as sent, against a frame and its answer on a bare socket. */
async function sendOverLoopback() {
  const service = await startService();
  const [ana, ben] = await service.join("ana", "ben");
  const { id: conversationId } = await ana.api.conversations.createDirect(ben.userId);
  const { token } = await logIn("ana");
  const url = `${service.url.replace("http", "ws")}/v1/ws`;

  const { db, close } = openDatabase(":memory:");
  const transport = new SocketTransport({
    url: () => url,
    token,
    clock: systemClock,
    openSocket: sockets.open,
  });
  const e2ee = createE2ee({ session: () => null, keys: api.keys });
  const phone = { db, transport, e2ee, clock: systemClock, meId: ana.userId };
  const engine = new SyncEngine(testDependencies(phone));
  engine.start();
  while (engine.state !== "synced") await turn();
  const message = { conversationId, kind: "text" as const, content: { type: "text", text: textOf(1) } };
  const ms = await median(async () => {
    const isSent = eq(messages.id, engine.sendMessage(message));
    while (db.select().from(messages).where(isSent).get()?.status !== "sent") await turn();
  });
  engine.stop();
  close();

  let answered = () => {};
  const opened = new Promise<ReturnType<typeof sockets.open>>((resolve) => {
    const onMessage = (text: string) => void (JSON.parse(text).type === "ok" && answered());
    const events = { onMessage, onOpen: () => resolve(socket), onError() {}, onClose() {} };
    const socket = sockets.open(url, { authorization: `Bearer ${token}` }, events);
  });
  const socket = await opened;
  const floorMs = await median(async () => {
    const ids = { id: uuidv7(), ref: uuidv7() };
    socket.send(JSON.stringify({ type: "message.send", ...ids, ...message, clientTs: isoAt(0) }));
    await new Promise<void>((resolve) => {
      answered = resolve;
    });
  });
  socket.close();
  await service.close();
  report({
    name: "Send a message over loopback",
    ms,
    floorMs,
    limitMs: Math.round(floorMs + SEND_MARGIN_MS),
  });
}

/** What a phone has in memory must not grow with what goes through it. */
async function applyForever() {
  const folder = mkdtempSync(join(tmpdir(), "tolvex-bench-"));
  const { db, close } = openDatabase(join(folder, "bench.db"));
  const [chat, sender] = [uuidv7(), uuidv7()];
  db.insert(conversations).values({ id: chat, kind: "group", createdAt: 0, updatedAt: 0 }).run();
  const transport = new TestTransport("open");
  const e2ee = createE2ee({ session: () => null, keys: api.keys });
  const engine = new SyncEngine(
    testDependencies({ db, transport, e2ee, clock: systemClock, meId: uuidv7() }),
  );
  engine.start();
  const memory: number[] = [];
  for (let seq = 0; seq < MANY; ) {
    const events = Array.from({ length: PAGE }, () => {
      return newMessage(chat, ++seq, sender, { id: uuidv7(), content: { type: "text", text: textOf(seq) } });
    });
    transport.sent.length = 0;
    transport.receive({ type: "events", conversationId: chat, events, hasMore: false });
    while (transport.sent.length === 0) await turn(); // a page ends with its "ack"
    if (seq % (MANY / 5) !== 0) continue;
    global.gc?.();
    memory.push(process.memoryUsage().heapUsed / 1024 ** 2);
  }
  engine.stop();
  close();
  rmSync(folder, { recursive: true });
  const growth = memory.at(-1)! - memory[0];
  const shown = memory.map((megabytes) => megabytes.toFixed(1)).join(", ");
  const verdict = growth <= ALLOWED_GROWTH_MB ? "" : "  MISSED";
  console.log(`Memory while ${MANY} events are applied: ${shown} MB  limit +${ALLOWED_GROWTH_MB}${verdict}`);
}

function textOf(seq: number) {
  return `Message ${seq} about the train at nine and the tickets`;
}

function turn() {
  return new Promise((resolve) => setImmediate(resolve));
}

async function median(work: () => Promise<void>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < SENDS; run++) {
    const startedAt = performance.now();
    await work();
    times.push(performance.now() - startedAt);
  }
  return times.sort((a, b) => a - b)[SENDS / 2];
}

function timed(work: () => void) {
  global.gc?.();
  const startedAt = performance.now();
  work();
  return performance.now() - startedAt;
}
