import type { AppDatabase } from "../db/handle";
import { senderKeys } from "../db/schema/encryption";
import { ApiError } from "../foundation/api";
import { errorText } from "../foundation/errorText";
import type { PendingShare } from "../model/keys";
import type { E2eeJob, E2eePhone } from "./binding";
import type { DevicePlans } from "./devicePlans";
import { identityOf } from "./identity";
import { noteUse, replacedIdentityOf } from "./identityPins";
import { mirrorSenderKeys } from "./keyMirror";
import { type OpenedShare, openShare } from "./keyShares";
import { keyWhere, type Opener } from "./opening";
import { fromB64, toB64 } from "./primitives";

interface ReceivedShare extends PendingShare {
  /** As this phone knew its sender when it came, and at the last sync. Since then they may have started over. */
  identities: (string | null | undefined)[];
}

/**
 * Takes in the sender keys of other devices. The service deletes a share once it is acknowledged, so that happens
 * only when the key is stored or can never be opened.
 */
export class KeyExchange {
  /** What arrived before this device had keys of its own. By id: the service sends it at every connection. */
  private readonly early = new Map<string, ReceivedShare>();

  constructor(
    private readonly phone: E2eePhone,
    private readonly plans: DevicePlans,
    private readonly opener: Opener,
    private readonly onNewKeys: () => void,
  ) {}

  async receiveShares(shares: PendingShare[]) {
    const { db } = this.phone.binding ?? {};
    if (!db) return;
    const identitiesOf = (userId: string) => [
      identityOf(db, userId)?.identityKey,
      replacedIdentityOf(db, userId),
    ];
    await this.takeIn(shares.map((share) => ({ ...share, identities: identitiesOf(share.su) })));
  }

  async receiveEarlyShares() {
    const shares = [...this.early.values()];
    this.early.clear();
    await this.takeIn(shares);
  }

  forgetEarlyShares() {
    this.early.clear();
  }

  private async takeIn(shares: ReceivedShare[]) {
    if (shares.length === 0) return;
    const job = this.phone.startJob();
    if (!job) {
      for (const share of shares) this.early.set(share.id, share);
      return;
    }

    const done: string[] = [];
    const chats = new Set<string>();
    for (const share of shares) {
      try {
        const opened = await this.openFrom(job, share);
        job.assertCurrent();
        if (!keep(job.db, opened)) await this.settle(job, opened);
        chats.add(opened.conversationId);
        done.push(share.id);
      } catch (error) {
        // Keys or account changed: the rest comes again, and is judged anew.
        if (!job.isCurrent) return;
        if (isTransient(error)) continue;
        this.phone.log("dropped a key share", { from: share.su, error: errorText(error) });
        done.push(share.id);
      }
    }

    for (const conversationId of chats) this.opener.retryUndecryptable(job.db, conversationId);
    if (chats.size > 0) this.onNewKeys();
    mirrorSenderKeys(job.db, [...chats]);
    await job.acknowledge(done);
  }

  /** Whoever signed the share is its sender; the service's word about that isn't taken. */
  private async openFrom(job: E2eeJob, share: ReceivedShare): Promise<OpenedShare> {
    const { userId, deviceId, identity, device } = job.session;
    const open = (identityKey: Uint8Array | string) => {
      try {
        const key = typeof identityKey === "string" ? fromB64(identityKey) : identityKey;
        return openShare(share, { deviceId, agreement: device }, key);
      } catch {
        return null;
      }
    };
    // Nobody else holds the keys of this device.
    if (share.to !== deviceId || share.sd === deviceId) throw new InvalidShare("Not for this device");

    if (share.su === userId) {
      const opened = open(identity.publicKey);
      if (!opened) throw new InvalidShare("Not signed by this account");
      return opened;
    }

    const known = new Set([identityOf(job.db, share.su)?.identityKey, ...share.identities]);
    for (const identityKey of known) {
      const opened = identityKey && open(identityKey);
      if (!opened) continue;
      noteUse(job.db, share.su, identityKey);
      return opened;
    }

    const current = await this.currentIdentityOf(share.su);
    job.assertCurrent();
    const openedAnew = current && !known.has(current) && open(current);
    if (!openedAnew) throw new InvalidShare("Not signed by the sender");
    job.pin(share.su, current);
    noteUse(job.db, share.su, current);
    return openedAnew;
  }

  private async currentIdentityOf(userId: string): Promise<string | null> {
    try {
      return (await this.phone.keys.user(userId)).identityKey;
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) throw new InvalidShare("Unknown sender");
      throw error;
    }
  }

  /**
   * Anybody can send a key under the name of another member's device. When two people do, the chat's key list says
   * whose device it is; otherwise the false key would keep the real one out for good.
   */
  private async settle(job: E2eeJob, share: OpenedShare) {
    const { conversationId, senderDeviceId, senderUserId, keyId } = share;
    const plan = await this.plans.freshPlanFor(job, conversationId);
    const owner = plan.devices.find((device) => device.deviceId === senderDeviceId)?.userId;
    if (owner !== senderUserId) return;
    job.db.transaction((tx) => {
      tx.delete(senderKeys)
        .where(keyWhere(conversationId, senderDeviceId, keyId))
        .run();
      tx.insert(senderKeys).values(rowOf(share)).run();
    });
  }
}

/** A share that can never be opened. */
class InvalidShare extends Error {
  override readonly name = "InvalidShare";
}

/** False when somebody else's key is stored under the same device and key id: then nothing is changed. */
function keep(db: AppDatabase, share: OpenedShare): boolean {
  const isKey = keyWhere(share.conversationId, share.senderDeviceId, share.keyId);
  const stored = db.select().from(senderKeys).where(isKey).get();
  if (!stored) {
    db.insert(senderKeys).values(rowOf(share)).run();
    return true;
  }
  if (stored.senderUserId !== share.senderUserId) return false;
  const reachesFurther = share.iteration < stored.baseIteration;
  if (reachesFurther && stored.signingPublic === toB64(share.signingPublic)) {
    const { baseIteration, baseChainKey } = rowOf(share);
    db.update(senderKeys).set({ baseIteration, baseChainKey, backedUp: false }).where(isKey).run();
  }
  return true;
}

function rowOf(share: OpenedShare): typeof senderKeys.$inferInsert {
  return {
    conversationId: share.conversationId,
    senderDeviceId: share.senderDeviceId,
    keyId: share.keyId,
    senderUserId: share.senderUserId,
    baseIteration: share.iteration,
    baseChainKey: toB64(share.chainKey),
    signingPublic: toB64(share.signingPublic),
    createdAt: Date.now(),
  };
}

/** Anything that may still go well is not acknowledged, and comes again. */
function isTransient(error: unknown): boolean {
  if (error instanceof InvalidShare) return false;
  if (!(error instanceof ApiError)) return true;
  return error.status === 0 || error.status >= 500 || [401, 408, 429].includes(error.status);
}
