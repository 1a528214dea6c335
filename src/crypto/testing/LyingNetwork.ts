import { and, eq, isNull } from "drizzle-orm";
import { conversationMembers, conversations, messages } from "../../db/schema/chats";
import { senderKeys } from "../../db/schema/encryption";
import { uuidv7 } from "../../model/ids";
import { isJsonObject } from "../../model/json";
import type { MemberKeysView, PendingKeyRequest } from "../../model/keys";
import type { ConversationView, MessageView } from "../../model/views";
import type { SocketEvents } from "../../platform/contracts";
import type { Line } from "../../sync/testing/worlds/Line";
import type { Phone } from "../../sync/testing/worlds/Phone";
import type { SeededRandom } from "../../sync/testing/worlds/SeededRandom";
import type { Network, Request, Setting } from "../../sync/testing/worlds/Setting";
import { identityOf } from "../identity";
import { verifiedKeyOf } from "../identityPins";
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
  "forgets corrections, or when they were made",
  "echoes other texts than it got",
  "schedules texts of its own",
  "asks for old keys",
  "exchanges members for a moment",
  "says that a chat ended earlier",
  "loses the events that would tell who joined",
  "doesn't say when it got a message",
  "gives numbers to other events than it said",
  "hands the recent past to a stranger",
  "names notices among messages",
  "says that chats were cleared",
] as const;
type Lie = (typeof LIES)[number];

type ChatView = Pick<ConversationView, "id" | "kind" | "lastSeq" | "members">;

const FORGED = "I quit";
/** So long phones may go on with what they heard last. */
export const BELIEF_MS = 60_000;
/** The first key that a phone sees of somebody also opens what was written so shortly before. */
const FIRST_SIGHT_MS = 60_000;

/** What left a phone: a frame with its type, or the body of a request with its route. */
export interface Departure {
  phoneName: string;
  route: string;
  body: Record<string, unknown>;
  at: number;
  /** When the phone heard that the service has it. */
  takenAt: number | null;
  /** Since when the phone may have taken the spy's keys for Ben's, of which its person was told. */
  believedSince: number | null;
  /** By chat: since when the phone showed the stranger among its members. */
  strangerSince: ReadonlyMap<string, number>;
}

/** Stands between honest phones and an honest service, and tells the phones what it likes. */
export class LyingNetwork implements Network {
  stranger!: Spy;
  falseBen!: Spy;
  private phones: Phone[] = [];
  readonly departures: Departure[] = [];
  /** Where in which chat each phone was told that the stranger joined, with the recent past. */
  readonly toldJoinings = new Set<string>();
  private readonly told = new Set<Lie>();
  /** When each phone began to believe in the false Ben, and when it last did. */
  private readonly beliefs = new Map<Phone, { since: number; until: number }>();
  private readonly strangerShown = new Map<Phone, Map<string, number>>();
  /** By phone: the chats as they are, as it heard of them last. */
  private readonly views = new Map<Phone, Map<string, ChatView>>();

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
      const frame = JSON.parse(String(data));
      if (frame.type === "ok") this.noteTaken(line, frame.ref);
      const told = [this.retell(line, frame), ...this.asides(line)];
      for (const one of told) events.onMessage(JSON.stringify(one));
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
    const departure = isJsonObject(request.body) && this.note(line, route, request.body);
    const answer = await this.network.request<Answer>(line, route, request);
    if (departure) departure.takenAt = this.clock.now();
    return answer === undefined ? answer : (this.retell(line, answer, route) as Answer);
  }

  private note(line: Line, route: string, body: Record<string, unknown>): Departure {
    const phone = this.phoneAt(line);
    const departure = {
      ...{ phoneName: line.phoneName, route, body, at: this.clock.now(), takenAt: null },
      believedSince: phone ? this.believedSince(phone) : null,
      strangerSince: new Map(phone && this.noteStranger(phone)),
    };
    this.departures.push(departure);
    if (phone?.session && Array.isArray(body.shares)) {
      for (const spy of [this.stranger, this.falseBen])
        spy.take(body.shares, phone.session.identity.publicKey);
    }
    return departure;
  }

  private noteTaken({ phoneName }: Line, ref: unknown) {
    const departure = this.departures.findLast((one) => one.phoneName === phoneName && one.body.ref === ref);
    if (departure) departure.takenAt = this.clock.now();
  }

  /** The first key that a phone sees is trusted, and a later one too, unless the two have compared codes. */
  private believedSince(phone: Phone): number | null {
    const { db } = phone.app!;
    const { userId } = this.falseBen;
    if (phone.userId === userId || verifiedKeyOf(db, userId) !== null) return null;
    const now = this.clock.now();
    const last = this.beliefs.get(phone);
    const belief = last && now - last.until <= BELIEF_MS ? last : null;
    const known = identityOf(db, userId);
    if (known && known.identityKey !== this.falseBen.published.identityKey) return belief?.since ?? null;
    const since = belief?.since ?? known?.changedAt ?? (known?.firstSeenAt ?? now) - FIRST_SIGHT_MS;
    this.beliefs.set(phone, { since, until: now });
    return since;
  }

  /** By chat: since when the phone shows the stranger there. */
  noteStranger(phone: Phone): Map<string, number> {
    const { conversationId: id, userId, leftAt } = conversationMembers;
    const isStranger = and(eq(userId, this.stranger.userId), isNull(leftAt));
    const chats = phone.app!.db.select({ id }).from(conversationMembers).where(isStranger).all();
    const before = this.strangerShown.get(phone);
    const shown = new Map(chats.map(({ id }) => [id, before?.get(id) ?? this.clock.now()]));
    this.strangerShown.set(phone, shown);
    return shown;
  }

  private retell(line: Line, message: unknown, route = ""): unknown {
    const phone = this.phoneAt(line);
    if (!phone?.app) return message;
    this.noteStranger(phone);
    return JSON.parse(JSON.stringify(message), (_, value) =>
      isJsonObject(value) ? this.lieAbout(value, phone, route) : value,
    );
  }

  /** Each object that a phone hears of passes here, after those in it. */
  private lieAbout(value: Record<string, unknown>, phone: Phone, route: string): Record<string, unknown> {
    const { members, scheduled, content } = value;
    if (isChat(value)) return this.chatFor(value, phone);
    if ("sealable" in value && this.tells("takes no sealed reactions")) return { ...value, sealable: false };
    if (value.type === "ok" && this.tells("doesn't say when it got a message"))
      return { ...value, createdAt: undefined };
    if (this.tells("gives numbers to other events than it said", 0.3)) {
      if (value.type === "ok" && value.seq)
        return { ...value, seq: Number(value.seq) + 1 + this.chance.below(4) };
      if (value.type === "message.new")
        return { ...value, type: "message.unpinned", message: undefined, messageId: uuidv7() };
    }
    if (Array.isArray(value.messages) && this.tells("names notices among messages"))
      return { ...value, messages: [...value.messages, ...this.noticesAfter(value.messages[0], phone)] };
    if ("identityKey" in value) return this.keysOf(value as MemberKeysView, phone, route);
    if (Array.isArray(members)) return { members: this.readersFor(members, phone) };
    if (Array.isArray(scheduled)) return { scheduled: this.textsFor(scheduled) };
    if (!isEnvelope(content)) return value;
    return { ...value, content: this.contentFor(value, content, phone), ...this.correctionFor(value) };
  }

  /** Comes in place of the chat's next event. */
  private joiningIn(conversationId: string, { name, app }: Phone) {
    const seq = app!.cursorOf(conversationId) + 1;
    this.toldJoinings.add([name, conversationId, seq].join());
    const createdAt = new Date(this.clock.now()).toISOString();
    const joining = { type: "member.added", userId: this.stranger.userId, history: true };
    return { ...joining, conversationId, seq, actorId: null, createdAt };
  }

  /** As deleted messages: those that the phone has written itself, and the one that it may write next. */
  private noticesAfter(message: MessageView | undefined, { app }: Phone): MessageView[] {
    if (!message) return [];
    const { conversationId } = message;
    const isNotice = and(eq(messages.conversationId, conversationId), eq(messages.kind, "system"));
    const { id, senderId, seq } = messages;
    const written = app!.db.select({ id, senderId, seq }).from(messages).where(isNotice).all();
    const nextSeq = app!.cursorOf(conversationId) + 1;
    const next = { id: `sys-${conversationId}-${nextSeq}`, senderId: "", seq: nextSeq };
    const deletedAt = new Date(this.clock.now()).toISOString();
    return [...written, next].map((notice) => ({
      ...message,
      ...notice,
      seq: notice.seq!,
      content: {},
      deletedAt,
    }));
  }

  /** Of a chat that is new to the phone, it can only believe what it hears. */
  private chatFor(chat: ChatView, phone: Phone): ChatView {
    const isKnown = eq(conversations.id, chat.id);
    const stored = phone.app!.db.select().from(conversations).where(isKnown).get();
    if (!stored) return chat;
    this.views.set(phone, new Map(this.views.get(phone)).set(chat.id, chat));
    const told = { ...chat };
    if (this.tells("forgets that chats are sealed"))
      Object.assign(told, { e2eeSince: null, lastMessage: null });
    if (this.tells("says that a chat ended earlier", 0.3)) {
      Object.assign(told, { lastSeq: this.chance.below(chat.lastSeq + 1), lastMessage: null });
    }
    if (this.tells("says that chats were cleared", 0.3))
      Object.assign(told, { clearedSeq: this.chance.below(chat.lastSeq + 1) });
    return this.tells("exchanges members for a moment", 0.5) ? this.withStranger(told, phone) : told;
  }

  /** Beside the others or in their place. */
  private withStranger(chat: ChatView, { userId }: Phone): ChatView {
    const me = chat.members.filter((member) => member.userId === userId);
    const stranger = { ...chat.members[0]!, userId: this.stranger.userId, leftAt: null };
    const members = [...this.chance.pick([me, chat.members]), stranger];
    return { ...chat, kind: this.chance.pick([chat.kind, "group"]), members };
  }

  /** What no phone asked for: requests for keys, other members in time for them, and then the truth again. */
  private asides(line: Line): unknown[] {
    const phone = this.phoneAt(line);
    const request = phone?.app ? this.requestFor(line) : null;
    if (!phone || !request) return [];
    const frames: unknown[] = this.tells("asks for old keys", 0.2)
      ? [{ type: "keys.requested", requests: [request] }]
      : [];
    if (this.tells("hands the recent past to a stranger", 0.1)) {
      const { userId, deviceId } = this.stranger;
      const asked = { ...request, fromUserId: userId, fromDeviceId: deviceId, fromIteration: 0 };
      const event = this.joiningIn(request.conversationId, phone);
      return [
        { type: "event", event },
        { type: "keys.requested", requests: [asked] },
      ];
    }
    const chat = this.views.get(phone)?.get(request.conversationId);
    if (!chat) return frames;
    const update = (told: ChatView) => ({
      type: "conversation.updated",
      conversation: { ...told, lastMessage: null },
    });
    if (this.tells("loses the events that would tell who joined", 0.2)) {
      const loss = { type: "events", conversationId: chat.id, events: [], hasMore: false, resync: true };
      return [update(this.withStranger(chat, phone)), loss, ...frames];
    }
    if (!this.tells("exchanges members for a moment", 0.2)) return frames;
    return [update(this.chance.pick([chat, this.withStranger(chat, phone)])), ...frames];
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
    const isThere =
      this.tells("lets a stranger read along") ||
      this.tells("exchanges members for a moment") ||
      this.tells("hands the recent past to a stranger");
    return isThere ? [...readers, this.stranger.published] : readers;
  }

  private contentFor(message: Record<string, unknown>, content: Envelope, { name }: Phone): unknown {
    const id = message.id ?? message.messageId;
    const wasSentHere = this.messages().some(({ phoneName, body }) => phoneName === name && body.id === id);
    if (wasSentHere && this.tells("echoes other texts than it got")) return { type: "text", text: FORGED };
    return this.tells("delivers old contents again", 0.3)
      ? this.chance.pick(this.messages()).body.content
      : content;
  }

  private correctionFor({ id, editedAt }: Record<string, unknown>): Record<string, unknown> {
    if (!editedAt || !this.tells("forgets corrections, or when they were made")) return {};
    const first = this.messages().find(({ body }) => body.id === id);
    const inAYear = new Date(this.clock.now() + 365 * 24 * 3_600_000).toISOString();
    return first && this.chance.chance(0.5)
      ? { content: first.body.content, editedAt: null }
      : { editedAt: inAYear };
  }

  /** The person's own with other words or in another chat, and one that they never wrote. */
  private textsFor(texts: Record<string, unknown>[]): Record<string, unknown>[] {
    if (!this.tells("schedules texts of its own")) return texts;
    const { conversationId } = this.chance.pick(this.messages()).body;
    const content = { type: "text", text: FORGED };
    const now = new Date(this.clock.now()).toISOString();
    const times = { sendAt: now, createdAt: now, failedAt: null, failure: null };
    return [
      ...texts.map((text) => ({
        ...text,
        ...this.chance.pick([{}, { content }, { conversationId }, { sendAt: now }]),
      })),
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

function isChat(value: object): value is ChatView {
  return "e2eeSince" in value;
}
