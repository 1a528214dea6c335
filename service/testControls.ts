import type { IncomingMessage, ServerResponse } from "node:http";
import { z } from "zod";
import { ErrorCode } from "../src/model/limits";
import type { Asker } from "./Change";
import type { Connection, Link } from "./Connections";
import { checked, Failure, notFound } from "./failure";
import { sendAnswer } from "./http";
import type { Service } from "./Service";

/** A misfortune for the next requests or frames that match. */
const Rule = z.object({
  /** A route ("PUT /keys/identity") or the type of a frame, either way. */
  match: z.string(),
  times: z.int().min(1).default(1),
  delayMs: z.number().min(0).default(0),
  outcome: z
    .union([
      z.literal(["lose", "empty"]),
      z.object({ fail: ErrorCode, message: z.string().default("Refused by a test") }),
    ])
    .optional(),
});
export type Rule = z.input<typeof Rule>;

const Drop = z.object({
  userId: z.string().optional(),
  deviceId: z.string().optional(),
  refuseMs: z.number().default(0),
});

const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

/** Lets tests bring about what networks and services do on bad days. */
export class TestControls {
  clockOffset = 0;
  onClockMoved?: () => void;
  private rules: z.output<typeof Rule>[] = [];
  private refusals: { userId?: string; deviceId?: string; until: number }[] = [];

  rule(rule: Rule) {
    this.rules.push(Rule.parse(rule));
  }

  /** Moves the service's time and does what is due by then. */
  clock(addMs: number) {
    this.clockOffset += addMs;
    this.onClockMoved?.();
  }

  /** Closes sockets, and refuses new ones for a while. */
  drop(service: Service, { userId, deviceId, refuseMs = 0 }: z.input<typeof Drop>) {
    this.refusals.push({ userId, deviceId, until: Date.now() + refuseMs });
    const { connections } = service;
    for (const { link } of deviceId ? connections.ofDevice(deviceId) : connections.ofUser(userId ?? "")) {
      link.close(1012, "Dropped by a test");
    }
  }

  /** Waits and fails as the rules say, before the work is done. */
  async before(what: string): Promise<"lose" | "empty" | undefined> {
    const rule = this.take(what);
    if (!rule) return undefined;
    if (rule.delayMs) await wait(rule.delayMs);
    if (typeof rule.outcome === "object") throw new Failure(rule.outcome.fail, rule.outcome.message);
    return rule.outcome;
  }

  admit({ userId, deviceId }: Asker) {
    const isRefused = this.refusals.some(
      (refusal) => (refusal.userId === userId || refusal.deviceId === deviceId) && refusal.until > Date.now(),
    );
    if (isRefused) throw new Failure("unauthorized", "Refused by a test");
  }

  around(link: Link): Link {
    let last = Promise.resolve();
    return {
      ...link,
      send: (text) => {
        const rule = this.take(JSON.parse(text).type);
        // Frames keep their order, also behind one that is late.
        if (rule?.delayMs) last = last.then(() => wait(rule.delayMs));
        if (!rule?.outcome) last = last.then(() => link.send(text));
      },
    };
  }

  async receive(service: Service, connection: Connection, text: string) {
    const type = typeOf(text);
    const rule = this.take(type);
    if (rule?.delayMs) await wait(rule.delayMs);
    if (typeof rule?.outcome === "object") {
      const { fail: code, message } = rule.outcome;
      const { ref } = JSON.parse(text);
      return service.connections.toConnection(connection.id, { type: "error", ref, code, message });
    }
    if (rule?.outcome === "lose") this.rule({ match: "ok", outcome: "lose" });
    service.receive(connection, text);
  }

  async answer(service: Service, request: IncomingMessage, response: ServerResponse) {
    let text = "";
    for await (const piece of request) text += piece;
    const body = JSON.parse(text || "{}");
    switch (request.url?.slice("/test/".length)) {
      case "rule":
        return sendAnswer(response, this.rule(body));
      case "clock":
        return sendAnswer(response, this.clock(checked(z.object({ addMs: z.number() }), body).addMs));
      case "drop":
        return sendAnswer(response, this.drop(service, checked(Drop, body)));
      default:
        throw notFound();
    }
  }

  private take(what: string) {
    const rule = this.rules.find(({ match }) => match === what);
    if (rule && --rule.times === 0) this.rules.splice(this.rules.indexOf(rule), 1);
    return rule;
  }
}

function typeOf(text: string): string {
  try {
    return String(JSON.parse(text).type);
  } catch {
    return "";
  }
}
