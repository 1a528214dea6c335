import { TestPhone, TestService } from "../src/crypto/testing/phones";
import { handleOver } from "../src/db/handle";
import { prepareConnection } from "../src/db/openDatabase";
import type { ConversationEvent } from "../src/model/events";
import { openConnection } from "../src/platform/database";
import { systemClock } from "../src/sync/clock";
import { SyncEngine } from "../src/sync/engine";
import { TestTransport } from "../src/sync/testing/testEngine";
import { report } from "./report";

const EVENTS = 10_000;
const PAGE = 200;
const FRAME_MS = 16;
const AT = new Date().toISOString();

type NewMessage = Extract<ConversationEvent, { type: "message.new" }>;

/** Ten thousand sealed messages that came while the phone was off, against opening and inserting them alone. */
export async function main() {
  const service = new TestService();
  const sender = new TestPhone(service);
  const receiver = new TestPhone(service);
  const chat = service.newChat(sender, receiver);
  const events: NewMessage[] = [];
  for (let seq = 1; seq <= EVENTS; seq++) {
    const { id, content } = await sender.send(chat, { type: "text", text: textOf(seq) });
    const common = { conversationId: chat, seq, createdAt: AT };
    const times = { clientTs: AT, editedAt: null, deletedAt: null, expiresAt: null };
    const message = { ...common, ...times, id, content, senderId: sender.userId, replyToId: null };
    events.push({
      ...common,
      type: "message.new",
      actorId: sender.userId,
      message: { ...message, kind: "text" },
    });
  }
  await receiver.sync();

  const openMs = timed(() => {
    for (const { message } of events) receiver.core.openContent(receiver.db, message);
  });
  receiver.core.bindE2ee(receiver.binding); // forgets how far it went
  const insertMs = timed(() => insertBare(events));

  const transport = new TestTransport("open");
  const engine = new SyncEngine({
    ...{ db: receiver.db, transport, clock: systemClock, e2ee: receiver.core },
    ...{ meId: receiver.userId, appVersion: "1.7.0" },
  });
  engine.start();
  const holdUps: number[] = [];
  const startedAt = performance.now();
  for (let start = 0; start < EVENTS; start += PAGE) {
    const page = { conversationId: chat, events: events.slice(start, start + PAGE), hasMore: false };
    const alreadySent = transport.sent.length;
    holdUps.push(timed(() => transport.receive({ type: "events", ...page })));
    // Each page ends with an "ack".
    while (transport.sent.length === alreadySent) {
      const pausedAt = performance.now();
      await new Promise((resolve) => setTimeout(resolve, 0));
      holdUps.push(performance.now() - pausedAt);
    }
  }
  const ms = performance.now() - startedAt;
  report({ name: `Catch up on ${EVENTS} sealed messages`, ms, floorMs: openMs + insertMs, goal: 2 });
  const [longHoldUp] = holdUps.sort((a, b) => b - a).slice(Math.floor(holdUps.length / 20));
  report({ name: "… screen held up at a time (19 of 20)", ms: longHoldUp, floorMs: FRAME_MS, goal: 1 });
  engine.stop();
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
    if (index % PAGE === 0) connection.exec("begin");
    const values = [id, conversationId, senderId, seq, "text", content, 1, 1, 1];
    connection.run(`insert into messages (${columns}) values (?, ?, ?, ?, ?, ?, ?, ?, ?)`, values, "lists");
    const found = [seq, id, conversationId, text];
    connection.run(
      "insert into messages_fts (rowid, message_id, conversation_id, body) values (?, ?, ?, ?)",
      found,
      "lists",
    );
    if (index % PAGE === PAGE - 1) connection.exec("commit");
  }
  connection.close();
}

function textOf(seq: number) {
  return `Message ${seq} about the train at nine and the tickets`;
}

function timed(work: () => void) {
  const startedAt = performance.now();
  work();
  return performance.now() - startedAt;
}
