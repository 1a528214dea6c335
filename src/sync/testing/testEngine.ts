import { sql } from "drizzle-orm";
import { createE2ee } from "../../crypto/core";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { conversations } from "../../db/schema/chats";
import { outbox } from "../../db/schema/queues";
import { api } from "../../foundation/endpoints";
import type { ClientFrame } from "../../model/clientFrames";
import type { ServerFrame } from "../../model/serverFrames";
import type { OkFrame, SyncDependencies, SyncTransport, TransportState } from "../dependencies";
import { SyncEngine } from "../engine";
import { TestClock } from "./TestClock";
import { testDependencies } from "./testDependencies";

export const ME = "01900000-0000-7000-8000-0000000000a1";
export const CHAT = "01900000-0000-7000-8000-0000000000c1";

/** A connection whose other end is the test. */
export class TestTransport implements SyncTransport {
  readonly requests: ClientFrame[] = [];
  readonly sent: ClientFrame[] = [];
  answer: (frame: ClientFrame) => Omit<OkFrame, "type" | "ref"> = () => ({});
  private readonly listeners = new Set<(frame: ServerFrame) => void>();
  private readonly stateListeners = new Set<(state: TransportState) => void>();

  constructor(public state: TransportState = "closed") {}

  connect() {}
  close() {}

  send(frame: ClientFrame) {
    if (this.state === "open") this.sent.push(frame);
    return this.state === "open";
  }

  async request(frame: ClientFrame): Promise<OkFrame> {
    this.requests.push(frame);
    return { type: "ok", ref: frame.ref ?? "", ...this.answer(frame) };
  }

  onFrame(listener: (frame: ServerFrame) => void) {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  onState(listener: (state: TransportState) => void) {
    this.stateListeners.add(listener);
    return () => this.stateListeners.delete(listener);
  }

  become(state: TransportState) {
    this.state = state;
    for (const listener of this.stateListeners) listener(state);
  }

  receive(frame: ServerFrame) {
    for (const listener of this.listeners) listener(frame);
  }
}

export interface TestEngineOptions extends Partial<Omit<SyncDependencies, "clock" | "transport">> {
  clock?: TestClock;
  transport?: TestTransport;
}

/** An engine on a real database with one chat; without a connection unless the transport says so. */
export function testEngine({
  db = databaseWithChat(),
  clock = new TestClock(),
  transport = new TestTransport(),
  ...others
}: TestEngineOptions = {}) {
  const e2ee = createE2ee({ session: () => null, keys: api.keys });
  const engine = new SyncEngine(testDependencies({ db, clock, transport, e2ee, meId: ME, ...others }));
  return { engine, db, clock, transport, queued: () => queuedIn(db) };
}

function databaseWithChat(): AppDatabase {
  const { db } = openDatabase(":memory:");
  db.insert(conversations).values({ id: CHAT, kind: "group", createdAt: 0, updatedAt: 0 }).run();
  return db;
}

/** What waits for the service, in the order in which it goes. */
function queuedIn(db: AppDatabase) {
  return db.select().from(outbox).orderBy(outbox.createdAt, sql`rowid`).all();
}
