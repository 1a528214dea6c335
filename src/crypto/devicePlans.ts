import { eq } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { conversations } from "../db/schema/chats";
import { msg } from "../foundation/i18n";
import type { ConversationKeysResponse, MemberKeysView } from "../model/keys";
import type { E2eeJob, E2eePhone } from "./binding";
import { E2eeError } from "./e2eeError";
import { verifiedChange } from "./identity";
import { type DeviceKey, isCertifiedDevice } from "./keyShares";
import { fromB64, toB64 } from "./primitives";

/** For whom a chat's messages are sealed. */
export interface DevicePlan {
  encrypt: boolean;
  /** Everybody in the chat, this user included. */
  members: string[];
  /** The devices that may have keys: each is certified by its owner. */
  devices: PlannedDevice[];
  /** Members without keys. */
  waitingFor: string[];
  /** Members whose verified identity key has changed: nothing is sealed for them until the person here agrees. */
  held: string[];
  /** When it was made. */
  at: number;
  /** The service's answer, once it was asked. */
  sealsReactions?: boolean;
}

export interface PlannedDevice extends DeviceKey {
  userId: string;
}

/** A burst of messages costs one request for keys. */
const PLAN_FRESH_MS = 30_000;
const MAX_FETCHES = 3;
const MAX_CERTIFIED = 5000;

export class DevicePlans {
  readonly plans = new Map<string, DevicePlan>();
  /** Grows whenever a plan becomes wrong, also one whose keys are still on their way. */
  private readonly generations = new Map<string, number>();
  /** Certificates whose signature was already checked. */
  private readonly certified = new Set<string>();

  constructor(
    private readonly phone: E2eePhone,
    private readonly onWaiting: (conversationId: string, userIds: string[]) => void,
  ) {}

  async planFor(job: E2eeJob, conversationId: string): Promise<DevicePlan> {
    const known = this.plans.get(conversationId);
    if (known && isFresh(job.db, known)) return known;

    let plan: DevicePlan;
    let generation: number;
    let fetches = 0;
    do {
      generation = this.generationOf(conversationId);
      const keys = await this.phone.keys.conversation(conversationId);
      job.assertCurrent();
      plan = job.db.transaction(() => this.planFrom(job, conversationId, keys)); // pins many keys at once
      fetches++;
    } while (generation !== this.generationOf(conversationId) && fetches < MAX_FETCHES);

    this.plans.set(conversationId, plan);
    this.onWaiting(conversationId, plan.waitingFor);
    return plan;
  }

  /** The same, but never from memory. */
  freshPlanFor(job: E2eeJob, conversationId: string): Promise<DevicePlan> {
    this.plans.delete(conversationId);
    return this.planFor(job, conversationId);
  }

  /** For screens: makes a new plan when that is possible, and never fails. */
  async refresh(conversationId: string) {
    const job = this.phone.startJob();
    if (!job) return;
    try {
      await this.freshPlanFor(job, conversationId);
    } catch (error) {
      this.phone.log("could not load member keys", error);
    }
  }

  /** The chat's members or devices changed. */
  forget(conversationId: string) {
    this.plans.delete(conversationId);
    this.generations.set(conversationId, this.generationOf(conversationId) + 1);
  }

  /** From `at` on the chat is sealed for good; the earliest time counts. */
  markEncrypted(db: AppDatabase, conversationId: string, at = Date.now()) {
    const isConversation = eq(conversations.id, conversationId);
    const chat = db
      .select({ since: conversations.e2eeSince })
      .from(conversations)
      .where(isConversation)
      .get();
    if (!chat || (chat.since !== null && chat.since <= at)) return;
    db.update(conversations).set({ e2eeSince: at }).where(isConversation).run();
    if (chat.since === null) this.forget(conversationId);
  }

  private generationOf(conversationId: string): number {
    return this.generations.get(conversationId) ?? 0;
  }

  private planFrom(job: E2eeJob, conversationId: string, keys: ConversationKeysResponse): DevicePlan {
    const { db, session } = job;
    const devices: PlannedDevice[] = [];
    const waitingFor: string[] = [];
    const held: string[] = [];
    for (const member of keys.members) {
      const isSelf = member.userId === session.userId;
      if (isSelf && member.identityKey !== toB64(session.identity.publicKey)) {
        throw new E2eeError("stale-keys", msg("This account has new keys; enter the recovery phrase"));
      }
      if (member.identityKey !== null && !isSelf) {
        job.pin(member.userId, member.identityKey);
        if (verifiedChange(db, member.userId)) {
          held.push(member.userId);
          continue;
        }
      }
      const memberDevices = this.certifiedDevicesOf(member);
      devices.push(...memberDevices);
      if (!isSelf && memberDevices.length === 0) waitingFor.push(member.userId);
    }
    return {
      encrypt: waitingFor.length === 0 || encryptedSince(db, conversationId) !== null,
      members: keys.members.map((member) => member.userId),
      devices,
      waitingFor,
      held,
      at: Date.now(),
    };
  }

  /** The service could add devices of its own; those lack their owner's signature. */
  private certifiedDevicesOf({ userId, identityKey, devices }: MemberKeysView): PlannedDevice[] {
    if (identityKey === null) return [];
    return devices.flatMap(({ deviceId, publicKey, signature }) => {
      try {
        const device = { userId, deviceId, publicKey: fromB64(publicKey) };
        const certificate = [identityKey, userId, deviceId, publicKey, signature].join("|");
        if (!this.certified.has(certificate)) {
          const identity = fromB64(identityKey);
          if (!isCertifiedDevice(identity, userId, deviceId, device.publicKey, signature)) return [];
          if (this.certified.size >= MAX_CERTIFIED) this.certified.clear();
          this.certified.add(certificate);
        }
        return [device];
      } catch {
        return []; // One member's malformed key must not silence the whole chat.
      }
    });
  }
}

export function encryptedSince(db: AppDatabase, conversationId: string): number | null {
  const chat = db
    .select({ since: conversations.e2eeSince })
    .from(conversations)
    .where(eq(conversations.id, conversationId))
    .get();
  return chat?.since ?? null;
}

function isFresh(db: AppDatabase, plan: DevicePlan): boolean {
  const age = Date.now() - plan.at;
  return age >= 0 && age < PLAN_FRESH_MS && plan.held.every((userId) => verifiedChange(db, userId));
}
