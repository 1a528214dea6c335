import { and, isNotNull } from "drizzle-orm";
import { senderKeys } from "../db/schema/encryption";
import { ApiError } from "../foundation/api";
import { isPermanentError, TransportError } from "../foundation/transportError";
import { KeyRequest, type PendingKeyRequest } from "../model/keys";
import { LIMITS } from "../model/limits";
import type { E2eeBinding, E2eeJob, E2eePhone } from "./binding";
import type { DevicePlan, DevicePlans } from "./devicePlans";
import { firstIterationFor } from "./keyRights";
import { keyWhere } from "./opening";
import { type SenderKeyRow, sendShares, shareFor } from "./ownKeys";

/** Missing keys are noted one by one while messages are opened, and asked for together. */
const ASK_DELAY_MS = 1500;
const MINUTE_MS = 60_000;
/** After so many requests a key is asked for again once this time has passed; after the last one, never. */
const ASK_AGAIN_AFTER_MS = [10 * MINUTE_MS, 60 * MINUTE_MS, 360 * MINUTE_MS];

/** Asks the devices that seal for the keys missing here, and answers when others ask. */
export class KeyRequests {
  /** Stay here until the service has taken them. */
  private readonly wanted = new Map<string, KeyRequest>();
  private readonly asked = new Map<string, { at: number; times: number }>();
  /** Got less than they asked for. */
  private cutShort: PendingKeyRequest[] = [];
  private timer: ReturnType<typeof setTimeout> | null = null;
  private asking: Promise<void> | null = null;

  constructor(
    private readonly phone: E2eePhone,
    private readonly plans: DevicePlans,
  ) {}

  wantKey(conversationId: string, senderDeviceId: string, keyId: string) {
    const job = this.phone.startJob();
    if (!job || senderDeviceId === job.session.deviceId) return;
    // Device and key id come from the envelope, so from anybody. The service would refuse a malformed request
    // together with all the others.
    const request = KeyRequest.safeParse({ conversationId, senderDeviceId, keyId }).data;
    if (!request || !this.mayAsk(request)) return;
    this.wanted.set(nameOf(request), request);
    this.timer ??= setTimeout(() => {
      this.timer = null;
      this.askForKeys().catch((error: unknown) => this.phone.log("could not ask for keys", error));
    }, ASK_DELAY_MS);
  }

  /** Also called after every sync: what could not be asked while offline is still wanted. */
  askForKeys(): Promise<void> {
    this.asking ??= this.askForAll().finally(() => {
      this.asking = null;
    });
    return this.asking;
  }

  forget() {
    this.wanted.clear();
    this.asked.clear();
    this.cutShort = [];
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
  }

  async answerKeyRequests(requests: PendingKeyRequest[]) {
    const job = this.phone.startJob();
    if (!job) return;
    const done: string[] = [];
    for (const conversationId of new Set(requests.map((request) => request.conversationId))) {
      const plan = await this.planToAnswer(job, conversationId);
      if (!job.isCurrent) return;
      if (plan === "unavailable") continue;
      for (const request of requests.filter((one) => one.conversationId === conversationId)) {
        const isSettled = plan === "not-a-member" || (await this.answer(job, plan, request));
        if (!job.isCurrent) return;
        if (isSettled) done.push(request.id);
      }
    }
    await job.acknowledge(done);
  }

  /** After a sync: requests can come before the news that their sender has joined, and of what was handed over. */
  async answerCutShort() {
    const requests = this.cutShort;
    this.cutShort = [];
    await this.answerKeyRequests(requests);
    this.cutShort = [];
  }

  private mayAsk(request: KeyRequest): boolean {
    const last = this.asked.get(nameOf(request));
    if (!last) return true;
    const pause = ASK_AGAIN_AFTER_MS[last.times - 1];
    return pause !== undefined && Date.now() - last.at >= pause;
  }

  private async askForAll() {
    while (this.phone.binding && this.wanted.size > 0) {
      await this.ask(this.phone.binding, [...this.wanted.values()].slice(0, LIMITS.MAX_KEY_REQUESTS));
    }
  }

  private async ask(binding: E2eeBinding, requests: KeyRequest[]) {
    try {
      await binding.request({ type: "keys.request", requests });
    } catch (error) {
      if (!(error instanceof TransportError && isPermanentError(error.code))) throw error;
      if (requests.length > 1) {
        // One of them is refused, perhaps for a chat that was left. The others must not go down with it.
        const half = Math.ceil(requests.length / 2);
        await this.ask(binding, requests.slice(0, half));
        await this.ask(binding, requests.slice(half));
        return;
      }
    }
    if (binding !== this.phone.binding) return;
    for (const request of requests) {
      const name = nameOf(request);
      this.wanted.delete(name);
      this.asked.set(name, { at: Date.now(), times: (this.asked.get(name)?.times ?? 0) + 1 });
    }
  }

  private async planToAnswer(job: E2eeJob, conversationId: string) {
    try {
      return await this.plans.freshPlanFor(job, conversationId);
    } catch (error) {
      this.phone.log("could not check a key request", error);
      const isGone = error instanceof ApiError && (error.status === 403 || error.status === 404);
      return isGone ? "not-a-member" : "unavailable";
    }
  }

  /** False when the request must stay with the service, to be answered later. */
  private async answer(job: E2eeJob, plan: DevicePlan, request: PendingKeyRequest): Promise<boolean> {
    const { conversationId, keyId, fromUserId, fromDeviceId } = request;
    if (plan.held.includes(fromUserId) || plan.unlisted.includes(fromUserId)) return false;
    const device = plan.devices.find(
      ({ userId, deviceId }) => userId === fromUserId && deviceId === fromDeviceId,
    );
    const key = ownKey(job, conversationId, keyId);
    const first = key ? firstIterationFor(job.db, key, fromUserId, request.fromIteration) : null;
    const { fromIteration = Number.POSITIVE_INFINITY } = request;
    if (device && key && (first === null || first > fromIteration)) this.cutShort.push(request);
    const share = device && key && first !== null && shareFor(job, key, first, device);
    if (!share) return true;
    try {
      await sendShares(job, keyId, [device], [share]);
      return true;
    } catch (error) {
      this.phone.log("could not answer a key request", error);
      return false;
    }
  }
}

function ownKey({ db, session }: E2eeJob, conversationId: string, keyId: string): SenderKeyRow | undefined {
  return db
    .select()
    .from(senderKeys)
    .where(and(keyWhere(conversationId, session.deviceId, keyId), isNotNull(senderKeys.signingSecret)))
    .get();
}

function nameOf({ conversationId, senderDeviceId, keyId }: KeyRequest): string {
  return [conversationId, senderDeviceId, keyId].join("|");
}
