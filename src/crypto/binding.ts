import type { AppDatabase } from "../db/handle";
import { errorText } from "../foundation/errorText";
import type { ClientFrame } from "../model/clientFrames";
import type {
  BackupEntry,
  ConversationKeysResponse,
  KeyBackupPage,
  PutKeyBackupInput,
  UserKeyResponse,
} from "../model/keys";
import type { ServerFrame } from "../model/serverFrames";
import { pinIdentity } from "./identityPins";
import type { E2eeSession } from "./session";

const ACKS_PER_FRAME = 500;

/** What the sync engine lends the encryption core while it runs. */
export interface E2eeBinding {
  db: AppDatabase;
  /** Resolves with the service's "ok", or with nothing where no socket is behind it. */
  request(frame: ClientFrame): Promise<Extract<ServerFrame, { type: "ok" }> | undefined>;
  log(message: string, detail?: unknown): void;
  /** The account was set up anew elsewhere, and this phone's keys serve for nothing any more. May come often. */
  onStaleKeys?(): void;
  stickers?: StickerBackup;
}

/** The stickers' own way into and out of the key backup. */
export interface StickerBackup {
  /** Answers whether there is more: keys that came meanwhile go first. */
  upload(recoveryKey: Uint8Array): Promise<boolean>;
  /** Null for an entry that holds no sticker. */
  open(recoveryKey: Uint8Array, entry: BackupEntry): unknown;
  restore(stickers: unknown[]): Promise<unknown>;
}

/** The service's key lists and backup. Nothing they answer is trusted before its signature or seal was checked. */
export interface KeyService {
  conversation(conversationId: string): Promise<ConversationKeysResponse>;
  user(userId: string): Promise<UserKeyResponse>;
  backup(cursor?: string): Promise<KeyBackupPage>;
  putBackup(body: PutKeyBackupInput): Promise<unknown>;
}

/** One phone, as its encryption core sees it. Binding and session change while the app runs. */
export class E2eePhone {
  binding: E2eeBinding | null = null;

  constructor(
    readonly session: () => E2eeSession | null,
    readonly keys: KeyService,
    /** Whether the account is known to have no keys, on this phone or elsewhere. */
    readonly isKeyless: () => boolean,
  ) {}

  /** Null without a database or without keys. */
  startJob(): E2eeJob | null {
    const session = this.session();
    return this.binding && session ? new E2eeJob(this, this.binding, session) : null;
  }

  /** Of an error only its text is logged: the object may carry what it failed on. */
  log(message: string, detail: unknown) {
    this.binding?.log(`e2ee: ${message}`, detail instanceof Error ? errorText(detail) : detail);
  }
}

/**
 * Work that waits for the network, with the binding and session it began with. Whoever waited asks whether they
 * still hold before storing or sending anything: the person may have signed out or set up new keys meanwhile.
 */
export class E2eeJob {
  constructor(
    private readonly phone: E2eePhone,
    readonly binding: E2eeBinding,
    readonly session: E2eeSession,
  ) {}

  get db(): AppDatabase {
    return this.binding.db;
  }

  get isCurrent(): boolean {
    return this.phone.binding === this.binding && this.phone.session() === this.session;
  }

  pin(userId: string, identityKey: string) {
    if (pinIdentity(this.db, userId, identityKey)) this.phone.log("identity key changed", { userId });
  }

  /** Tells the service to forget shares and requests. Those it doesn't hear of come again, which does no harm. */
  async acknowledge(ids: string[]) {
    for (let start = 0; start < ids.length; start += ACKS_PER_FRAME) {
      try {
        await this.binding.request({ type: "keys.ack", ids: ids.slice(start, start + ACKS_PER_FRAME) });
      } catch (error) {
        this.phone.log("could not confirm key shares", error);
      }
    }
  }

  assertCurrent() {
    if (!this.isCurrent) throw new Error("The encryption keys changed meanwhile");
  }
}
