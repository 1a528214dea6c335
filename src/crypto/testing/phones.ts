/*
 * Runs several phones against one service in memory, so that the real core can be tested without a
 * network. A phone registers its keys with the service when it is built, then reads keys through
 * `keysFor` and sends frames through its binding into `take`. The service keeps shares and
 * requests by device until that device acknowledges them, and `sync` hands them to the core.
 * Messages don't travel through the service: a test passes what `send` returns to `receive` on
 * another phone. Build the phones before their chat, since news of members reaches just the phones
 * registered by then.
 */
import { eq } from "drizzle-orm";
import { openDatabase } from "../../db/openDatabase";
import { conversationMembers, conversations, messages } from "../../db/schema/chats";
import { ApiError } from "../../foundation/api";
import type { ClientFrame } from "../../model/clientFrames";
import type { OpaqueContent } from "../../model/content";
import { uuidv7 } from "../../model/ids";
import type {
  BackupEntry,
  DeviceKeyView,
  MemberKeysView,
  PendingKeyRequest,
  PendingShare,
} from "../../model/keys";
import type { E2eeBinding, KeyService } from "../binding";
import { createE2ee, type E2ee } from "../core";
import { certifyDevice } from "../keyShares";
import { agreementKeyPair, randomBytes, signingKeyPair, toB64 } from "../primitives";
import { noteReaders } from "../readers";
import { type E2eeSession, sessionFrom } from "../session";

type SendFrame = Extract<ClientFrame, { type: "message.send" }>;
export type SentMessage = SendFrame & { senderId: string };

/** What the encryption core needs of the service, all in memory. Tests play the hostile one by changing it. */
export class TestService {
  /**
   * An account exists from `newAccount` on, but its identity key stays null until a phone is built
   * for it.
   */
  readonly accounts = new Map<string, { identityKey: string | null; devices: DeviceKeyView[] }>();
  /** Whom its list of keys names in each chat. */
  readonly chats = new Map<string, string[]>();
  readonly phones: TestPhone[] = [];
  readonly backups = new Map<string, Map<string, BackupEntry>>();
  /** What waits for a device until it acknowledges. */
  readonly shares = new Map<string, PendingShare[]>();
  readonly requests = new Map<string, PendingKeyRequest[]>();
  /** Every frame that phones sent. */
  readonly frames: ClientFrame[] = [];
  /** What it answers when phones ask whether a chat's reactions may be sealed. */
  sealsReactions = true;
  /** Called before each request; throws to make it fail. */
  beforeRequest: (name: string) => void = () => {};

  newAccount(): string {
    const userId = uuidv7();
    this.accounts.set(userId, { identityKey: null, devices: [] });
    return userId;
  }

  newChat(...phones: TestPhone[]): string {
    return this.newChatOf("group", phones);
  }

  newDirectChat(one: TestPhone, other: TestPhone): string {
    return this.newChatOf("direct", [one, other]);
  }

  /** Who is in the chat from now on. An honest service tells all phones. */
  setPeople(conversationId: string, userIds: string[]) {
    this.chats.set(conversationId, userIds);
    // This goes to phones outside the chat as well, including those of people who have just been
    // removed.
    for (const phone of this.phones) phone.hearOfPeople(conversationId, userIds);
  }

  addPerson(conversationId: string, userId: string) {
    this.setPeople(conversationId, [...this.chats.get(conversationId)!, userId]);
  }

  private newChatOf(kind: "direct" | "group", phones: TestPhone[]): string {
    const conversationId = uuidv7();
    // The chat's row goes into each phone's database before its members do.
    for (const phone of phones) phone.addChat(conversationId, kind);
    // Two phones may belong to one person, who must be named once: phones of A, A and B give the
    // list A, B.
    this.setPeople(conversationId, [...new Set(phones.map((phone) => phone.userId))]);
    return conversationId;
  }

  keysFor(userId: string): KeyService {
    const request = <Answer>(name: string, answer: () => Answer) => {
      // Inside `then`, an error thrown by `beforeRequest` or by the answer becomes a rejected
      // promise, as a failed request would be, and not an exception at the call. The answer is
      // also worked out then, from the state the service has at that moment.
      return Promise.resolve().then(() => {
        this.beforeRequest(name);
        return answer();
      });
    };
    const backup = () => this.backups.get(userId) ?? new Map<string, BackupEntry>();
    return {
      // A chat the service doesn't know has no members. A listed person without an account makes
      // the whole request fail with the 404 of `keysOf`.
      conversation: (id) =>
        request("conversation", () => ({
          members: (this.chats.get(id) ?? []).map((one) => this.keysOf(one)),
        })),
      user: (id) => request("user", () => this.keysOf(id)),
      backup: () =>
        request("backup", () => ({ identity: null, entries: [...backup().values()], nextCursor: null })),
      putBackup: ({ entries = [] }) =>
        request("putBackup", () => {
          // Later entries win in the new map: with a and b stored, putting b and c leaves a, the
          // new b, and c. Entries that are not in the request stay.
          this.backups.set(
            userId,
            new Map([...backup(), ...entries.map((entry) => [entry.id, entry] as const)]),
          );
        }),
    };
  }

  async take(from: TestPhone, frame: ClientFrame) {
    // Noted before `beforeRequest` can throw, so `frames` also holds those that failed. A failure
    // leaves the waiting lists as they were.
    this.frames.push(frame);
    this.beforeRequest(frame.type);
    if (frame.type === "keys.share") {
      // Each share gets an id of its own here, which is what the device names later to acknowledge
      // it.
      for (const share of frame.shares) add(this.shares, share.to, { ...share, id: uuidv7() });
    }
    if (frame.type === "keys.request") {
      const asker = { fromUserId: from.userId, fromDeviceId: from.deviceId };
      for (const { conversationId, senderDeviceId, keyId } of frame.requests) {
        // The request waits for the device that sent the messages, as that is where the key is
        // asked for. Who asks is taken from the phone and not from the frame.
        add(this.requests, senderDeviceId, { id: uuidv7(), conversationId, keyId, ...asker });
      }
    }
    if (frame.type === "keys.ack") {
      // One list of ids covers both kinds. Just the lists of the acknowledging device are
      // filtered, so no phone can clear what waits for another.
      for (const waiting of [this.shares, this.requests] as Map<string, { id: string }[]>[]) {
        const left = (waiting.get(from.deviceId) ?? []).filter(({ id }) => !frame.ids.includes(id));
        waiting.set(from.deviceId, left);
      }
    }
    return { type: "ok" as const, ref: "", sealable: this.sealsReactions };
  }

  private keysOf(userId: string): MemberKeysView {
    const account = this.accounts.get(userId);
    if (!account) throw new ApiError(404, "not_found", "No such user");
    // The copy is shallow: `devices` is the stored array itself, so a device added later shows up
    // in answers given earlier.
    return { userId, ...account };
  }
}

/**
 * A device with its own database and core. Without `sibling` it is the first one of a new person; a sibling without a
 * session is an account that gets new keys.
 */
export class TestPhone {
  readonly deviceId = uuidv7();
  readonly userId: string;
  readonly db = openDatabase(":memory:").db;
  /**
   * Stands after `db` because class fields are set in the order they are written, and this one
   * reads `db` at once. The service is read when a frame is sent.
   */
  readonly binding: E2eeBinding = {
    db: this.db,
    request: (frame) => this.service.take(this, frame),
    log: () => {},
  };
  readonly core: E2ee;
  session: E2eeSession | null;

  constructor(
    readonly service: TestService,
    sibling?: { userId: string; session?: E2eeSession | null },
  ) {
    // There are three cases. Without a sibling, both the account and the keys are new. A sibling
    // with a session passes on its identity and entropy, so the account's identity key stays the
    // same. A sibling without one brings just the user id, and the fresh identity replaces the key
    // in the account, while devices listed before stay in the list.
    this.userId = sibling?.userId ?? service.newAccount();
    const identity = sibling?.session?.identity ?? signingKeyPair();
    const entropy = sibling?.session?.entropy ?? randomBytes(16);
    // The device's own key pair is new in each case, also for a sibling.
    const device = agreementKeyPair();
    this.session = sessionFrom(
      this.userId,
      this.deviceId,
      identity.secretKey,
      device.secretKey,
      entropy,
    ) as ReturnType<typeof sessionFrom> | null;

    // A sibling's `userId` must come from `newAccount` of the same service, or the next line
    // fails.
    const account = service.accounts.get(this.userId)!;
    account.identityKey = toB64(identity.publicKey);
    account.devices.push({
      deviceId: this.deviceId,
      publicKey: toB64(device.publicKey),
      signature: certifyDevice(identity, this.userId, this.deviceId, device.publicKey),
    });
    // The session is passed as a function, so a test may change `session` at any time and the core
    // gets the present one when it asks.
    this.core = createE2ee({
      ...{ session: () => this.session, keys: service.keysFor(this.userId) },
      // True just when the account exists and its key is null. The constructor has set the key by
      // now, so a test has to clear it to get there.
      isKeyless: () => service.accounts.get(this.userId)?.identityKey === null,
    });
    this.core.bindE2ee(this.binding);
    service.phones.push(this);
  }

  addChat(id: string, kind: "direct" | "group") {
    const now = Date.now();
    this.db.insert(conversations).values({ id, kind, createdAt: now, updatedAt: now }).run();
  }

  hearOfPeople(conversationId: string, userIds: string[]) {
    const isOfChat = eq(conversationMembers.conversationId, conversationId);
    // The list is replaced as a whole: whoever is missing from it loses the row instead of getting
    // a `leftAt`, and those who stay get a new `joinedAt`. It must not be empty, as drizzle
    // refuses an insert without rows.
    this.db.delete(conversationMembers).where(isOfChat).run();
    const rows = userIds.map((userId) => ({ conversationId, userId, joinedAt: Date.now() }));
    this.db.insert(conversationMembers).values(rows).run();
    // Comes last, when the new members are already in the database.
    noteReaders(this.db, [conversationId], Date.now());
  }

  async send(conversationId: string, content: OpaqueContent = { type: "text", text: "hello" }) {
    const frame: SendFrame = {
      type: "message.send",
      id: uuidv7(),
      conversationId,
      kind: content.type as SendFrame["kind"],
      content,
      clientTs: new Date().toISOString(),
    };
    // The frame is sealed but not handed to the service, so it does not appear in `frames`. The
    // sender is added because `receive` needs it and the frame has no such field.
    const sealed = (await this.core.sealFrame(frame)) as SendFrame;
    return { ...sealed, senderId: this.userId };
  }

  /** Stores the message as the sync engine does, and gives its content, or null while it can't be read. */
  receive({ id, conversationId, senderId, kind, content }: SentMessage): OpaqueContent | null {
    const opened = this.core.openContent(this.db, { id, conversationId, senderId, kind, content });
    // What `openContent` gives is spread last, so its fields win. The row is stored even if the
    // message can't be read yet.
    const row = { id, conversationId, senderId, kind, clientTs: Date.now(), ...opened };
    this.db.insert(messages).values(row).run();
    return opened.undecryptable ? null : opened.content;
  }

  /** Takes in what waits at the service for this device. */
  async sync() {
    // Shares go first, so that keys which have just arrived are taken in before requests are
    // answered. Nothing is removed here: the lists shrink when a `keys.ack` frame reaches `take`.
    await this.core.receiveShares(this.service.shares.get(this.deviceId) ?? []);
    await this.core.answerKeyRequests(this.service.requests.get(this.deviceId) ?? []);
  }
}

function add<Value>(lists: Map<string, Value[]>, key: string, value: Value) {
  // Sets a new array instead of pushing, so a list that `sync` has already handed to the core does
  // not grow while it is being worked on.
  lists.set(key, [...(lists.get(key) ?? []), value]);
}
