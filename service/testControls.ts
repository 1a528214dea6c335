import { z } from "zod";
import { WIPED_CONTENT } from "../src/model/keys";
import type { Connection } from "./Connections";
import { checked, notFound } from "./failure";
import { type SentPush, sentPushes } from "./pushes/pushes";
import { recallAnswer } from "./repeats";
import type { Service } from "./Service";
import { expectResync, expectResyncs } from "./sync/resyncs";
import { type Later, Misfortunes, Rule, Victim } from "./testing/misfortunes";
import { Seed, seed } from "./testing/seed";

const Spell = Victim.extend({ forMs: z.number().min(0) });
const Drop = Victim.extend({ refuseMs: z.number().min(0).default(0) });
const Reading = z.object({ empty: z.boolean().default(false) });
const State = Reading.extend({ table: z.string() });
const Clock = z.object({ addMs: z.number() });
const Resync = z.object({ chat: z.string() });
const Wipe = z.object({ message: z.string() });
const MinVersion = z.object({ version: z.string(), message: z.string() });
const Flags = z
  .object({
    passkeys: z.boolean(),
    computers: z.boolean(),
    gifs: z.string().nullable(),
    pageSize: z.int().min(1),
  })
  .partial();
const Send = z.object({ deviceId: z.string(), frame: z.record(z.string(), z.unknown()) });

/**
 * Lets tests bring about what networks and services do on bad days. Everything happens at once and without
 * sockets, but for what a rule delays.
 */
export class TestControls {
  readonly misfortunes: Misfortunes;

  constructor(
    private readonly service: Service,
    later: Later = (delayMs, work) => void setTimeout(work, delayMs),
  ) {
    this.misfortunes = new Misfortunes(() => service.now(), later);
  }

  rule(rule: Rule) {
    this.misfortunes.rule(rule);
  }

  /** Closes sockets, and refuses new ones for a while. */
  drop({ refuseMs = 0, ...victim }: z.input<typeof Drop>) {
    this.misfortunes.refuse(victim, refuseMs);
    this.closeSockets(victim);
  }

  /** Leaves pings unanswered. */
  mute({ forMs, ...victim }: z.input<typeof Spell>) {
    this.misfortunes.silence(victim, forMs);
  }

  /** Moves the service's time and does what is due by then. */
  clock(addMs: number) {
    this.service.timeShiftMs += addMs;
    this.service.runDue();
  }

  /** All of the last day, oldest first. */
  pushes({ empty = false }: z.input<typeof Reading> = {}): SentPush[] {
    const pushes = sentPushes(this.service.store, this.service.now());
    if (empty) this.service.store.run("delete from pushes where at <= ?", this.service.now());
    return pushes;
  }

  reports({ empty = false }: z.input<typeof Reading> = {}) {
    type Row = { kind: "person" | "crash"; user_id: string; report: string };
    return this.state<Row>({ table: "reports", empty }).map(({ kind, user_id, report }) => ({
      kind,
      userId: user_id,
      ...JSON.parse(report),
    }));
  }

  /** The rows of a table. */
  state<Row>({ table, empty = false }: z.input<typeof State>): Row[] {
    const { store } = this.service;
    if (!store.tables().includes(table)) throw notFound();
    const rows = store.all<Row>(`select * from ${table}`);
    if (empty) store.run(`delete from ${table}`);
    return rows;
  }

  save() {
    this.service.store.save();
  }

  /** The service goes back to what it was at `save`, and phones find out when they connect again. */
  restore() {
    const { store } = this.service;
    if (!store.restore()) throw notFound();
    expectResyncs(store); // as when it starts on a copy of its data
    this.closeSockets({});
  }

  /** Phones that connect are told to start the chat afresh. */
  resync(chatId: string) {
    expectResync(this.service.store, chatId, -1);
  }

  /** As if the service no longer held what a message says. */
  wipe(messageId: string) {
    const wiped = JSON.stringify(WIPED_CONTENT);
    this.service.store.run("update messages set content = ? where id = ?", wiped, messageId);
    this.service.store.run(
      `update events set event = json_set(event, '$.message.content', json(?))
       where message_id = ? and event ->> '$.type' = 'message.new'`,
      wiped,
      messageId,
    );
  }

  /** Null lets every version in. */
  minVersion(minVersion: z.input<typeof MinVersion> | null) {
    this.service.settings.minVersion = minVersion;
  }

  flags(flags: z.input<typeof Flags>) {
    Object.assign(this.service.settings, flags);
  }

  /** Any frame, unchecked. */
  send(deviceId: string, frame: object) {
    for (const { link } of this.service.connections.ofDevice(deviceId)) link.send(JSON.stringify(frame));
  }

  seed(wanted: z.input<typeof Seed>) {
    seed(this.service, Seed.parse(wanted));
  }

  /** A frame from a phone, with what the rules have in store for it. */
  receive(connection: Connection, text: string) {
    this.misfortunes.receive(
      text,
      () => this.service.receive(connection, text),
      ({ code, message }) => {
        const { ref } = JSON.parse(text);
        // Nobody is refused what was done already.
        const isDone = ref && recallAnswer(this.service.store, connection.deviceId, ref);
        if (isDone) return this.service.receive(connection, text);
        this.service.connections.toConnection(connection.id, { type: "error", ref, code, message });
      },
    );
  }

  /** The same by name, with a body from outside. */
  run(control: string, body: unknown): unknown {
    switch (control) {
      case "rule":
        return this.rule(checked(Rule, body));
      case "drop":
        return this.drop(checked(Drop, body));
      case "mute":
        return this.mute(checked(Spell, body));
      case "clock":
        return this.clock(checked(Clock, body).addMs);
      case "pushes":
        return this.pushes(checked(Reading, body));
      case "reports":
        return this.reports(checked(Reading, body));
      case "state":
        return this.state(checked(State, body));
      case "save":
        return this.save();
      case "restore":
        return this.restore();
      case "resync":
        return this.resync(checked(Resync, body).chat);
      case "wipe":
        return this.wipe(checked(Wipe, body).message);
      case "minVersion":
        return this.minVersion(checked(MinVersion.nullable(), body));
      case "flags":
        return this.flags(checked(Flags, body));
      case "send": {
        const { deviceId, frame } = checked(Send, body);
        return this.send(deviceId, frame);
      }
      case "seed":
        return this.seed(checked(Seed, body));
      default:
        throw notFound();
    }
  }

  private closeSockets({ userId, deviceId }: Victim) {
    const { connections } = this.service;
    for (const connection of connections.matching(
      (one) => one.userId === (userId ?? one.userId) && one.deviceId === (deviceId ?? one.deviceId),
    )) {
      connection.link.close(1012, "Dropped by a test");
    }
  }
}
