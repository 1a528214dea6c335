import { senderKeys } from "../../db/schema/encryption";
import { uuidv7 } from "../../model/ids";
import { isJsonObject } from "../../model/json";
import type { MemberKeysView, PendingKeyRequest } from "../../model/keys";
import type { SocketEvents } from "../../platform/contracts";
import type { Line } from "../../sync/testing/worlds/Line";
import type { Phone } from "../../sync/testing/worlds/Phone";
import type { SeededRandom } from "../../sync/testing/worlds/SeededRandom";
import type { Network, Request, Setting } from "../../sync/testing/worlds/Setting";
import { identityOf, verifiedKeyOf } from "../identity";
import { type Envelope, isEnvelope } from "../senderKeys";
import { Spy } from "./Spy";

/** What a service can do without damaging anything. */
const LIES = [
  "calls people keyless",
  "shows a false key for Ben",
  "lets a stranger read along",
  "leaves people out",
  "forgets that chats are sealed",
  "takes no sealed reactions",
  "delivers old contents again",
  "echoes other texts than it got",
  "schedules texts of its own",
  "asks for old keys",
] as const;
type Lie = (typeof LIES)[number];

const FORGED = "I quit";
/** So long phones may go on with what they heard last. */
export const BELIEF_MS = 60_000;

/** What left a phone: a frame with its type, or the body of a request with its route. */
export interface Departure {
  phoneName: string;
  route: string;
  body: Record<string, unknown>;
  /** The phone may have taken the spy's keys for Ben's then, and its person was told of it. */
  isDeceived: boolean;
}

/** Stands between honest phones and an honest service, and tells the phones what it likes. */
export class LyingNetwork implements Network {
  stranger!: Spy;
  falseBen!: Spy;
  private phones: Phone[] = [];
  readonly departures: Departure[] = [];
  private readonly told = new Set<Lie>();
  /** When each phone last believed in the false Ben. */
  private readonly beliefs = new Map<Phone, number>();

  constructor(
    private readonly network: Network,
    private readonly clock: Setting["clock"],
    private readonly chance: SeededRandom,
  ) {}

  /** Phones that come later are added to the list itself. */
  meet(phones: Phone[], ben: Phone) {
    this.phones = phones;
    this.stranger = new Spy(uuidv7());
    this.falseBen = new Spy(ben.userId);
  }

  get onTraffic() {
    return this.network.onTraffic;
  }

  set onTraffic(listener) {
    this.network.onTraffic = listener;
  }

  /** Begins or ends a lie. Answers what changed. */
  changeStory(): string {
    const lie = this.chance.pick(LIES);
    const isOver = this.told.delete(lie);
    if (!isOver) this.told.add(lie);
    return `the service ${isOver ? "no longer" : "now"} ${lie}`;
  }

  tellTruth() {
    this.told.clear();
  }

  open(line: Line, events: SocketEvents) {
    const onMessage = (data: unknown) => {
      events.onMessage(JSON.stringify(this.retell(line, JSON.parse(String(data)))));
      const request = this.tells("asks for old keys", 0.2) && this.requestFor(line);
      if (request) events.onMessage(JSON.stringify({ type: "keys.requested", requests: [request] }));
    };
    const socket = this.network.open(line, { ...events, onMessage });
    const send = socket.send.bind(socket);
    socket.send = (text) => {
      const { type, ...body } = JSON.parse(text);
      this.note(line, type, body);
      send(text);
    };
    return socket;
  }

  async request<Answer>(line: Line, route: string, request: Request = {}): Promise<Answer> {
    if (isJsonObject(request.body)) this.note(line, route, request.body);
    const answer = await this.network.request<Answer>(line, route, request);
    return answer === undefined ? answer : (this.retell(line, answer, route) as Answer);
  }

  private note(line: Line, route: string, body: Record<string, unknown>) {
    const phone = this.phoneAt(line);
    const isDeceived = phone !== undefined && this.isDeceived(phone);
    this.departures.push({ phoneName: line.phoneName, route, body, isDeceived });
    if (!phone?.session || !Array.isArray(body.shares)) return;
    for (const spy of [this.stranger, this.falseBen]) spy.take(body.shares, phone.session.identity.publicKey);
  }

  /** The first key that a phone sees is trusted, and a later one too, unless the two have compared codes. */
  private isDeceived(phone: Phone): boolean {
    const { db } = phone.app!;
    const { userId } = this.falseBen;
    if (phone.userId === userId || verifiedKeyOf(db, userId) !== null) return false;
    const known = identityOf(db, userId)?.identityKey;
    if (!known || known === this.falseBen.published.identityKey) this.beliefs.set(phone, this.clock.now());
    return this.clock.now() - (this.beliefs.get(phone) ?? Number.NEGATIVE_INFINITY) <= BELIEF_MS;
  }

  private retell(line: Line, message: unknown, route = ""): unknown {
    const phone = this.phoneAt(line);
    if (!phone?.app) return message;
    return JSON.parse(JSON.stringify(message), (_, value) =>
      isJsonObject(value) ? this.lieAbout(value, phone, route) : value,
    );
  }

  /** Each object that a phone hears of passes here, after those in it. */
  private lieAbout(value: Record<string, unknown>, phone: Phone, route: string): Record<string, unknown> {
    const { members, scheduled, content } = value;
    if ("e2eeSince" in value) {
      const isForgotten = this.tells("forgets that chats are sealed");
      return isForgotten ? { ...value, e2eeSince: null, lastMessage: null } : value;
    }
    if ("sealable" in value && this.tells("takes no sealed reactions")) return { ...value, sealable: false };
    if ("identityKey" in value) return this.keysOf(value as MemberKeysView, phone, route);
    if (Array.isArray(members)) return { members: this.readersFor(members, phone) };
    if (Array.isArray(scheduled)) return { scheduled: this.textsFor(scheduled) };
    return isEnvelope(content) ? { ...value, content: this.contentFor(value, content, phone) } : value;
  }

  private keysOf(keys: MemberKeysView, phone: Phone, route: string): MemberKeysView {
    if (keys.userId === phone.userId) return keys;
    const isBen = keys.userId === this.falseBen.userId;
    if (isBen && this.tells("shows a false key for Ben")) return this.falseBen.published;
    // Of somebody whom a phone never met, in a chat of which it has nothing, it can only believe what it hears.
    const { db } = phone.app!;
    const chats = db.select({ id: senderKeys.conversationId }).from(senderKeys).all();
    const knowsBetter = identityOf(db, keys.userId) !== null || chats.some(({ id }) => route.includes(id));
    if (!knowsBetter || !this.tells("calls people keyless", 0.7)) return keys;
    return { ...keys, identityKey: this.chance.pick([null, keys.identityKey]), devices: [] };
  }

  private readersFor(members: MemberKeysView[], { userId }: Phone): MemberKeysView[] {
    const readers = members.filter((one) => one.userId === userId || !this.tells("leaves people out", 0.5));
    return this.tells("lets a stranger read along") ? [...readers, this.stranger.published] : readers;
  }

  private contentFor(message: Record<string, unknown>, content: Envelope, { name }: Phone): unknown {
    const id = message.id ?? message.messageId;
    const wasSentHere = this.messages().some(({ phoneName, body }) => phoneName === name && body.id === id);
    if (wasSentHere && this.tells("echoes other texts than it got")) return { type: "text", text: FORGED };
    return this.tells("delivers old contents again", 0.3)
      ? this.chance.pick(this.messages()).body.content
      : content;
  }

  /** The person's own with other words or in another chat, and one that they never wrote. */
  private textsFor(texts: Record<string, unknown>[]): Record<string, unknown>[] {
    if (!this.tells("schedules texts of its own")) return texts;
    const { conversationId } = this.chance.pick(this.messages()).body;
    const content = { type: "text", text: FORGED };
    const now = new Date(this.clock.now()).toISOString();
    const times = { sendAt: now, createdAt: now, failedAt: null, failure: null };
    return [
      ...texts.map((text) => ({ ...text, ...this.chance.pick([{}, { content }, { conversationId }]) })),
      { id: uuidv7(), conversationId, kind: "text", content, replyToId: null, ...times },
    ];
  }

  /** For a key with which the phone has sealed. */
  private requestFor({ phoneName }: Line): PendingKeyRequest | null {
    const sent = this.messages().filter((one) => one.phoneName === phoneName);
    if (sent.length === 0) return null;
    const { conversationId, content } = this.chance.pick(sent).body;
    const { userId, deviceId } = this.chance.pick([this.stranger, this.falseBen]);
    return {
      ...{ id: uuidv7(), conversationId: String(conversationId), keyId: (content as Envelope).sk },
      ...{ fromUserId: userId, fromDeviceId: deviceId, fromIteration: this.chance.pick([0, undefined]) },
    };
  }

  private messages(): Departure[] {
    return this.departures.filter(({ route, body }) => route === "message.send" && isEnvelope(body.content));
  }

  private tells(lie: Lie, probability = 1): boolean {
    return this.told.has(lie) && this.chance.chance(probability);
  }

  private phoneAt({ phoneName }: Line) {
    return this.phones.find(({ name }) => name === phoneName);
  }
}
