/*
 * Wires the encryption of one phone together and hands its methods out as one flat object. All
 * parts share one `E2eePhone`, which carries the binding, so setting that one field switches the
 * whole core on or off. They also share one `DevicePlans`, from which sealing, key exchange and
 * key requests work. The app's own instance is made at the bottom, when the module is first
 * imported.
 */
import { api } from "../foundation/endpoints";
import { type E2eeBinding, E2eePhone, type KeyService } from "./binding";
import { DevicePlans } from "./devicePlans";
import { isAccountKeyless, useE2eeStore } from "./e2eeStore";
import { KeyBackup } from "./keyBackup";
import { KeyExchange } from "./keyExchange";
import { KeyRequests } from "./keyRequests";
import { Opener } from "./opening";
import { OwnKeys } from "./ownKeys";
import { Sealing } from "./sealing";
import { type E2eeSession, e2eeSession } from "./session";

interface E2eePhoneOptions {
  /**
   * A function, because the core outlives a sign-in: whoever is signed in is looked up when
   * needed, not kept from creation.
   */
  session: () => E2eeSession | null;
  keys: KeyService;
  isKeyless?: () => boolean;
  /** Told who in a chat still has no keys. */
  onWaiting?: (conversationId: string, userIds: string[]) => void;
}

export type E2ee = ReturnType<typeof createE2ee>;

/** The encryption core of one phone. The app has one; tests have one for each phone they play. */
export function createE2ee({
  session,
  keys,
  isKeyless = () => false,
  onWaiting = () => {},
}: E2eePhoneOptions) {
  // The order of these lines matters: `KeyBackup` takes the finished opener and `Sealing` the
  // finished `ownKeys`, and a `const` read above its own line throws.
  const phone = new E2eePhone(session, keys, isKeyless);
  const plans = new DevicePlans(phone, onWaiting);
  const requests = new KeyRequests(phone, plans);
  const opener = new Opener(phone, (...key) => requests.wantKey(...key));
  const backup = new KeyBackup(phone, opener);
  // The arrow keeps `this` for `schedule` and passes no arguments on to it.
  const ownKeys = new OwnKeys(phone, plans, () => backup.schedule());
  const exchange = new KeyExchange(phone, plans, opener, () => backup.schedule());
  const sealing = new Sealing(phone, plans, ownKeys);

  // Methods are bound because callers take this object apart, and a loose method would lose its
  // `this`.
  return {
    /** With null the core stops. Without a binding nothing is sealed, received or backed up. */
    bindE2ee(binding: E2eeBinding | null) {
      phone.binding = binding;
      // Emptied in place, since callers hold this very Map through `plans` below. This also
      // happens when one binding follows another, so no plan of the former account is found under
      // the next.
      plans.plans.clear();
      opener.forget();
      // Early shares and key requests outlast a new binding; only null goes on to drop them.
      if (binding) return;
      // Whoever signs in next must not ask for what was meant for this account.
      exchange.forgetEarlyShares();
      requests.forget();
    },
    e2eeBound: () => phone.binding !== null,

    /** By chat, as last made. May be missing or old: `refreshEncryptionState` first. */
    plans: plans.plans,
    refreshEncryptionState: plans.refresh.bind(plans),
    forgetPlan: plans.forget.bind(plans),
    markEncrypted: plans.markEncrypted.bind(plans),
    retireOwnKeys: ownKeys.retireOwnKeys.bind(ownKeys),

    sealFrame: sealing.sealFrame.bind(sealing),
    sealSend: sealing.sealSend.bind(sealing),
    sealContent: sealing.sealContent.bind(sealing),
    sealsMedia: sealing.sealsMedia.bind(sealing),

    openContent: opener.openContent.bind(opener),
    openOwn: opener.openOwn.bind(opener),
    receiveSealedReaction: opener.receiveSealedReaction.bind(opener),
    retryUndecryptable: opener.retryUndecryptable.bind(opener),

    receiveShares: exchange.receiveShares.bind(exchange),
    receiveEarlyShares: exchange.receiveEarlyShares.bind(exchange),
    askForKeys: requests.askForKeys.bind(requests),
    answerKeyRequests: requests.answerKeyRequests.bind(requests),
    answerCutShort: requests.answerCutShort.bind(requests),

    scheduleBackup: backup.schedule.bind(backup),
    uploadBackup: backup.uploadNow.bind(backup),
    holdBackups: backup.hold.bind(backup),
    restoreFromBackup: backup.restore.bind(backup),
  };
}

/**
 * Everyone who imports these shares one binding and one map of plans. They do nothing for an
 * account until `bindE2ee` was called.
 */
export const {
  bindE2ee,
  e2eeBound,
  plans,
  refreshEncryptionState,
  forgetPlan,
  markEncrypted,
  retireOwnKeys,
  sealFrame,
  sealSend,
  sealContent,
  sealsMedia,
  openContent,
  openOwn,
  receiveSealedReaction,
  retryUndecryptable,
  receiveShares,
  receiveEarlyShares,
  askForKeys,
  answerKeyRequests,
  answerCutShort,
  scheduleBackup,
  uploadBackup,
  holdBackups,
  restoreFromBackup,
} = createE2ee({
  session: e2eeSession,
  keys: api.keys,
  isKeyless: isAccountKeyless,
  onWaiting: useE2eeStore.getState().setWaiting,
});
