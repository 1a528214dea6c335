import type { ServerFrame } from "../src/model/serverFrames";
import type { Connections } from "./Connections";
import type { RunningCalls } from "./calls/RunningCalls";
import type { Settings } from "./settings";
import type { Store } from "./store";

/** The signed-in device that asks. */
export type Asker = { userId: string; deviceId: string };

type Letter = { rank: number; send: () => void };

const REPLY = 0;
const EVENT = 1;
const OTHER = 2;

/**
 * One change to the service's state: one transaction, one reading of the clock. What it has to tell goes out
 * after the transaction: first the answer to the asker, then the events of chats, then the rest. A phone that
 * heard of its own edit before its "ok" would ignore it.
 */
export class Change {
  /** The same moment as text: answers, events and records must carry it to the letter. */
  readonly time: string;
  private readonly letters: Letter[] = [];

  constructor(
    readonly store: Store,
    readonly connections: Connections,
    readonly now: number,
    readonly settings: Settings,
    readonly calls: RunningCalls,
  ) {
    this.time = new Date(now).toISOString();
  }

  reply(connectionId: number, frame: ServerFrame) {
    this.post(REPLY, () => this.connections.toConnection(connectionId, frame));
  }

  toDevice(deviceId: string, frame: ServerFrame) {
    this.post(rankOf(frame), () => this.connections.toDevice(deviceId, frame));
  }

  /** To all devices of these people. */
  toUsers(userIds: Iterable<string>, frame: ServerFrame) {
    const receivers = [...userIds];
    this.post(rankOf(frame), () => this.connections.toUsers(receivers, frame));
  }

  toEveryone(frame: ServerFrame) {
    this.post(rankOf(frame), () => this.connections.toEveryone(frame));
  }

  /** Runs after everything that this change has to say. */
  afterwards(work: () => void) {
    this.post(OTHER + 1, work);
  }

  deliver() {
    this.letters.sort((a, b) => a.rank - b.rank);
    for (const letter of this.letters.splice(0)) letter.send();
  }

  private post(rank: number, send: () => void) {
    this.letters.push({ rank, send });
  }
}

function rankOf(frame: ServerFrame) {
  return frame.type === "event" ? EVENT : OTHER;
}
