import { z } from "zod";
import { ErrorCode } from "../../src/model/enumerations";
import type { Asker } from "../Change";
import type { Link } from "../Connections";
import { Failure } from "../failure";

/** A misfortune for the next requests or frames that match. */
export const Rule = z.object({
  /** A route ("PUT /keys/identity") or the type of a frame, either way. */
  match: z.string(),
  times: z.int().min(1).default(1),
  delayMs: z.number().min(0).default(0),
  /** "lose" does the work and drops the answer, "empty" answers without a body. */
  outcome: z
    .union([
      z.literal(["lose", "empty"]),
      z.object({ fail: ErrorCode, message: z.string().default("Refused by a test") }),
    ])
    .optional(),
});
export type Rule = z.input<typeof Rule>;

/** Whom it strikes; nobody named means everybody. */
export const Victim = z.object({ userId: z.string().optional(), deviceId: z.string().optional() });
export type Victim = z.infer<typeof Victim>;

/** Runs something after a while: on the machine's clock, or on that of a simulated world. */
export type Later = (delayMs: number, work: () => void) => void;

type Spell = { victim: Victim; until: number };

/** What networks do on bad days, between the service and its phones. */
export class Misfortunes {
  private rules: z.output<typeof Rule>[] = [];
  private refusals: Spell[] = [];
  private silences: Spell[] = [];
  private isLosingAnswer = false;

  constructor(
    private readonly now: () => number,
    private readonly later: Later,
  ) {}

  rule(rule: Rule) {
    this.rules.push(Rule.parse(rule));
  }

  refuse(victim: Victim, forMs: number) {
    this.refusals.push({ victim, until: this.now() + forMs });
  }

  silence(victim: Victim, forMs: number) {
    this.silences.push({ victim, until: this.now() + forMs });
  }

  admit(asker: Asker) {
    if (this.strikes(this.refusals, asker)) throw new Failure("unauthorized", "Refused by a test");
  }

  /** From now on nothing bad happens any more. */
  end() {
    this.rules = [];
    this.refusals = [];
    this.silences = [];
  }

  /** Waits and fails as the rules say, before the work of a request is done. */
  async before(what: string): Promise<"lose" | "empty" | undefined> {
    const rule = this.take(what);
    if (rule?.delayMs) await new Promise<void>((done) => this.later(rule.delayMs, done));
    if (typeof rule?.outcome === "object") throw new Failure(rule.outcome.fail, rule.outcome.message);
    return rule?.outcome;
  }

  /** For the frames to a phone. */
  around(asker: Asker, link: Link): Link {
    const send = inOrder(link.send, this.later);
    return {
      ...link,
      send: (text) => {
        const type = typeOf(text);
        if (this.isLosingAnswer && (type === "ok" || type === "error")) return;
        if (type === "pong" && this.strikes(this.silences, asker)) return;
        const rule = this.take(type);
        if (!rule?.outcome) send(text, rule?.delayMs ?? 0);
      },
    };
  }

  /** For a frame from a phone. */
  receive(text: string, work: () => void, refuse: (failure: Failure) => void) {
    const rule = this.take(typeOf(text));
    const act = () => {
      if (typeof rule?.outcome === "object") {
        refuse(new Failure(rule.outcome.fail, rule.outcome.message));
        return;
      }
      this.isLosingAnswer = rule?.outcome === "lose";
      work();
      this.isLosingAnswer = false;
    };
    if (rule?.delayMs) this.later(rule.delayMs, act);
    else act();
  }

  private take(what: string) {
    const rule = this.rules.find(({ match }) => match === what);
    if (rule && --rule.times === 0) this.rules.splice(this.rules.indexOf(rule), 1);
    return rule;
  }

  private strikes(spells: Spell[], asker: Asker): boolean {
    const now = this.now();
    return spells.some(
      ({ victim: { userId = asker.userId, deviceId = asker.deviceId }, until }) =>
        until > now && userId === asker.userId && deviceId === asker.deviceId,
    );
  }
}

/** Frames keep their order, also behind one that is late. */
function inOrder(send: (text: string) => void, later: Later) {
  const waiting: { text: string; delayMs: number }[] = [];
  const advance = () => {
    const [next] = waiting;
    if (!next) return;
    const deliver = () => {
      send(next.text);
      waiting.shift();
      advance();
    };
    if (next.delayMs > 0) later(next.delayMs, deliver);
    else deliver();
  };
  return (text: string, delayMs: number) => {
    waiting.push({ text, delayMs });
    if (waiting.length === 1) advance();
  };
}

function typeOf(text: string): string {
  try {
    return String(JSON.parse(text).type);
  } catch {
    return "";
  }
}
