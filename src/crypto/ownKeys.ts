import { and, desc, eq, isNotNull, isNull } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { senderKeyShares, senderKeys } from "../db/schema/encryption";
import { writeRows } from "../db/writeRows";
import type { SealedShare } from "../model/keys";
import { LIMITS } from "../model/limits";
import type { E2eeJob, E2eePhone } from "./binding";
import type { DevicePlan, DevicePlans } from "./devicePlans";
import { firstIterationFor, peopleIn } from "./keyRights";
import { type DeviceKey, sealShare } from "./keyShares";
import { keyWhere } from "./opening";
import { fromB64, toB64 } from "./primitives";
import { newSenderKey, type OwnSenderKey, walkChain } from "./senderKeys";

export type SenderKeyRow = typeof senderKeys.$inferSelect;

/** So many items are sealed with one key, and for so long. */
const MAX_KEY_ITERATIONS = 500;
const MAX_KEY_AGE_MS = 7 * 24 * 60 * 60 * 1000;
const SHARES_PER_FRAME = Math.min(64, LIMITS.MAX_KEY_SHARES);

/**
 * The sender keys that this device seals with: one per chat, handed to every device of the chat. Whoever leaves
 * keeps the key they had, so a chat that lost a device goes on with a new one.
 */
export class OwnKeys {
  constructor(
    private readonly phone: E2eePhone,
    private readonly plans: DevicePlans,
    private readonly onNewKey: () => void,
  ) {}

  /** The key to seal the chat's next item with. Every device of the plan has it once this resolves. */
  async sendingKey(job: E2eeJob, conversationId: string, plan: DevicePlan): Promise<SenderKeyRow> {
    const { db, session } = job;
    const now = Date.now();
    let key = activeOwnKey(db, conversationId, session.deviceId);
    if (key && isUsedUp(db, key, plan, now)) {
      retire(db, key, now);
      key = undefined;
    }
    if (!key) {
      key = createKey(job, conversationId, plan, now);
      this.onNewKey();
    }
    await this.shareWithNewDevices(job, key, plan);
    // Somebody may have left while the key went out.
    const people = peopleIn(db, conversationId, session.userId);
    const isForAll = plan.members.every((userId) => people.includes(userId));
    if (!isForAll || activeOwnKey(db, conversationId, session.deviceId)?.keyId !== key.keyId) {
      throw new Error("The chat changed while its key was handed out");
    }
    return key;
  }

  /** The chat lost a device: what is sealed from now on must not be readable there. */
  retireOwnKeys(db: AppDatabase, conversationId: string) {
    this.plans.forget(conversationId);
    const session = this.phone.session();
    if (!session) return;
    db.update(senderKeys)
      .set({ retiredAt: Date.now() })
      .where(isActiveKey(conversationId, session.deviceId))
      .run();
  }

  private async shareWithNewDevices(job: E2eeJob, key: SenderKeyRow, plan: DevicePlan) {
    const { db, session } = job;
    const shared = devicesWith(db, key.keyId, true);
    const targets = plan.devices.filter(
      ({ deviceId }) => deviceId !== session.deviceId && !shared.has(deviceId),
    );
    for (let start = 0; start < targets.length; start += SHARES_PER_FRAME) {
      const devices = targets.slice(start, start + SHARES_PER_FRAME);
      const shares = devices.flatMap((device) => {
        const first = firstIterationFor(db, key, device.userId);
        return first === null ? [] : (shareFor(job, key, first, device) ?? []);
      });
      await sendShares(job, key.keyId, devices, shares);
    }
  }
}

/** Noted before they leave: a device that got its share although the answer was lost must not read on for ever. */
export async function sendShares(
  job: E2eeJob,
  keyId: string,
  devices: Pick<DeviceKey, "deviceId">[],
  shares: SealedShare[],
) {
  const note = (confirmed: boolean) => {
    const rows = devices.map(({ deviceId }) => ({ keyId, deviceId, confirmed }));
    writeRows(job.db, senderKeyShares, rows, {
      key: ["keyId", "deviceId"],
      merge: { confirmed: "max(confirmed, excluded.confirmed)" },
    });
  };
  note(false);
  if (shares.length > 0) await job.binding.request({ type: "keys.share", shares });
  job.assertCurrent();
  note(true);
}

/** Null for a device whose published key nothing can be sealed to; it must not keep the others from theirs. */
export function shareFor(
  { session }: E2eeJob,
  key: SenderKeyRow,
  firstIteration: number,
  device: DeviceKey,
): SealedShare | null {
  const { userId, deviceId, identity } = session;
  const sender = { conversationId: key.conversationId, userId, deviceId, identity };
  try {
    return sealShare(ownKeyAt(key, firstIteration), sender, device);
  } catch {
    return null;
  }
}

/** The key at the position it seals with next. */
export function nextOwnKey(row: SenderKeyRow): OwnSenderKey {
  return ownKeyAt(row, row.nextIteration ?? row.baseIteration);
}

function ownKeyAt(row: SenderKeyRow, iteration: number): OwnSenderKey {
  const isNext = iteration === row.nextIteration && row.nextChainKey !== null;
  const base = { iteration: row.baseIteration, chainKey: fromB64(row.baseChainKey) };
  return {
    keyId: row.keyId,
    iteration,
    chainKey: isNext ? fromB64(row.nextChainKey!) : walkChain(base, iteration),
    signing: {
      secretKey: row.signingSecret === null ? new Uint8Array() : fromB64(row.signingSecret),
      publicKey: fromB64(row.signingPublic),
    },
  };
}

function activeOwnKey(db: AppDatabase, conversationId: string, deviceId: string): SenderKeyRow | undefined {
  return db
    .select()
    .from(senderKeys)
    .where(isActiveKey(conversationId, deviceId))
    .orderBy(desc(senderKeys.createdAt))
    .get();
}

function isActiveKey(conversationId: string, deviceId: string) {
  return and(
    eq(senderKeys.conversationId, conversationId),
    eq(senderKeys.senderDeviceId, deviceId),
    isNotNull(senderKeys.signingSecret),
    isNull(senderKeys.retiredAt),
  );
}

function isUsedUp(db: AppDatabase, key: SenderKeyRow, plan: DevicePlan, now: number): boolean {
  const devices = new Set(plan.devices.map((device) => device.deviceId));
  const lostMember = (key.members ?? []).some((userId) => !plan.members.includes(userId));
  const lostDevice = [...devicesWith(db, key.keyId)].some((deviceId) => !devices.has(deviceId));
  const isWorn = (key.nextIteration ?? 0) >= MAX_KEY_ITERATIONS || now - key.createdAt >= MAX_KEY_AGE_MS;
  return lostMember || lostDevice || isWorn || key.createdAt < plan.keysSince;
}

function createKey(job: E2eeJob, conversationId: string, plan: DevicePlan, now: number): SenderKeyRow {
  const { userId, deviceId } = job.session;
  const { keyId, iteration, chainKey, signing } = newSenderKey();
  return job.db
    .insert(senderKeys)
    .values({
      conversationId,
      senderDeviceId: deviceId,
      keyId,
      senderUserId: userId,
      baseIteration: iteration,
      baseChainKey: toB64(chainKey),
      signingPublic: toB64(signing.publicKey),
      signingSecret: toB64(signing.secretKey),
      members: plan.members,
      nextIteration: iteration,
      nextChainKey: toB64(chainKey),
      // Also where the phone's clock was put back since.
      createdAt: Math.max(now, plan.keysSince),
    })
    .returning()
    .get();
}

function retire(db: AppDatabase, key: SenderKeyRow, now: number) {
  db.update(senderKeys)
    .set({ retiredAt: now })
    .where(keyWhere(key.conversationId, key.senderDeviceId, key.keyId))
    .run();
}

/** Or may have it, unless only those count that surely do. */
function devicesWith(db: AppDatabase, keyId: string, isSure = false): Set<string> {
  const shares = db.select().from(senderKeyShares).where(eq(senderKeyShares.keyId, keyId)).all();
  return new Set(shares.filter(({ confirmed }) => confirmed || !isSure).map(({ deviceId }) => deviceId));
}
