import { eq } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { conversations } from "../db/schema/chats";
import { msg } from "../foundation/i18n";
import type { ConversationKeysResponse } from "../model/keys";
import type { E2eeJob, E2eePhone } from "./binding";
import { E2eeError } from "./e2eeError";
import { identityOf } from "./identity";
import { verifiedKeyOf } from "./identityPins";
import { lastReplacement, type MemberDevice, peopleIn, rightsOf } from "./keyRights";
import { toB64 } from "./primitives";
import { encryptedSince, isSealed } from "./sealedChats";

/** For whom a chat's messages are sealed. */
export interface DevicePlan {
  encrypt: boolean;
  /** Everybody in the chat, this user included. */
  members: string[];
  /** The devices that may have keys. */
  devices: MemberDevice[];
  /** Members without keys. */
  waitingFor: string[];
  /** Members whose verified identity key has changed or is gone: they get nothing until the person here agrees. */
  held: string[];
  /** Named by the service alone. They get nothing until this phone shows them in the chat. */
  unlisted: string[];
  /** Sender keys from before are not for all of the members. */
  keysSince: number;
  /** When it was made. */
  at: number;
  /** What this phone knew then. */
  basis: string;
  /** The service's answer, once it was asked. */
  sealsReactions?: boolean;
}

/** A burst of messages costs one request for keys. */
const PLAN_FRESH_MS = 30_000;
const MAX_FETCHES = 3;

export class DevicePlans {
  readonly plans = new Map<string, DevicePlan>();
  /** Grows whenever a plan becomes wrong, also one whose keys are still on their way. */
  private readonly generations = new Map<string, number>();

  constructor(
    private readonly phone: E2eePhone,
    private readonly onWaiting: (conversationId: string, userIds: string[]) => void,
  ) {}

  async planFor(job: E2eeJob, conversationId: string): Promise<DevicePlan> {
    const known = this.plans.get(conversationId);
    if (known && isFresh(job, conversationId, known)) return known;

    let plan: DevicePlan;
    let generation: number;
    let fetches = 0;
    do {
      generation = this.generationOf(conversationId);
      const keys = await this.phone.keys.conversation(conversationId);
      job.assertCurrent();
      this.checkOwnKeys(job, keys);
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
    const since = encryptedSince(db, conversationId);
    if (since !== null && since <= at) return;
    const isConversation = eq(conversations.id, conversationId);
    const { changes } = db.update(conversations).set({ e2eeSince: at }).where(isConversation).run();
    if (since === null && changes > 0) this.forget(conversationId);
  }

  private generationOf(conversationId: string): number {
    return this.generations.get(conversationId) ?? 0;
  }

  private checkOwnKeys({ binding, session }: E2eeJob, { members }: ConversationKeysResponse) {
    const own = toB64(session.identity.publicKey);
    if (members.every(({ userId, identityKey }) => userId !== session.userId || identityKey === own)) return;
    binding.onStaleKeys?.();
    throw new E2eeError("stale-keys", msg("This account has new keys; enter the recovery phrase"));
  }

  private planFrom(job: E2eeJob, conversationId: string, keys: ConversationKeysResponse): DevicePlan {
    const { db, session } = job;
    const people = new Set(peopleIn(db, conversationId, session.userId));
    const listed = new Map(keys.members.map((member) => [member.userId, member]));
    const members = [...listed.values()].filter(({ userId }) => people.has(userId));
    const memberIds = members.map(({ userId }) => userId);

    const devices: MemberDevice[] = [];
    const waitingFor: string[] = [];
    const held: string[] = [];
    for (const member of members) {
      const rights = rightsOf(job, member);
      devices.push(...rights.devices);
      if (rights.standing === "waiting") waitingFor.push(member.userId);
      if (rights.standing === "held") held.push(member.userId);
    }
    // Whose identity key was seen once can read again some day, whatever the service says now.
    const canAllHaveKeys = waitingFor.every((userId) => identityOf(db, userId) !== null);
    return {
      encrypt: canAllHaveKeys || isSealed(db, conversationId),
      members: memberIds,
      devices,
      waitingFor,
      held,
      unlisted: [...listed.keys()].filter((userId) => !people.has(userId)),
      keysSince: lastReplacement(db, memberIds),
      at: Date.now(),
      basis: basisOf(job, conversationId, held),
    };
  }
}

function isFresh(job: E2eeJob, conversationId: string, plan: DevicePlan): boolean {
  const age = Date.now() - plan.at;
  if (age < 0 || age >= PLAN_FRESH_MS || plan.basis !== basisOf(job, conversationId, plan.held)) return false;
  // Who shows new keys could never read what is sealed for the old ones.
  return plan.keysSince === lastReplacement(job.db, plan.members);
}

/** What a plan rests on besides the service's answer: once it changes, the plan is wrong. */
function basisOf({ db, session }: E2eeJob, conversationId: string, held: string[]): string {
  const comparedKeys = held.map((userId) => verifiedKeyOf(db, userId));
  return [...peopleIn(db, conversationId, session.userId), ...comparedKeys].join();
}
