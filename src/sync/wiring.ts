import type { E2eeBinding } from "../crypto/binding";
import type { E2ee } from "../crypto/core";
import { forgetReplacedIdentities } from "../crypto/identityPins";
import { forgetSealedAway } from "../crypto/readers";
import type { AppDatabase } from "../db/handle";
import type { api } from "../foundation/endpoints";
import { ourAnswer } from "../foundation/ourAnswer";
import { compatHistory, UNDERSTANDS_CURRENT } from "../model/compat";
import type { SyncDependencies, SyncTransport } from "./dependencies";

/** The part of the REST client that the engine and the encryption core share. */
export interface SyncApi {
  conversations: Pick<typeof api.conversations, "messages" | "send">;
  plans: Pick<typeof api.plans, "list">;
  keys: Pick<typeof api.keys, "share">;
}

/** What ties engine, encryption core and REST client together, in the app as on simulated phones. */
export function wiringOf(core: E2ee, { conversations, plans }: SyncApi, db: AppDatabase) {
  return {
    e2ee: core,
    fetchHistory: async (conversationId, beforeSeq, limit) => {
      const page = await conversations.messages(conversationId, beforeSeq ?? undefined, limit);
      return compatHistory(page, UNDERSTANDS_CURRENT);
    },
    fetchPlans: plans.list,
    restSend: async (message) => ourAnswer((await conversations.send(message)).message, "seq"),
    seal: core.sealFrame,
    sealsMedia: core.sealsMedia,

    onKeyShares: (shares) => inBackground(core.receiveShares(shares)),
    onKeyRequests: (requests) => inBackground(core.answerKeyRequests(requests)),
    onMarksChanged: () => core.scheduleBackup(),
    onSynced: () => {
      forgetSealedAway(db);
      forgetReplacedIdentities(db);
      // Keys that were asked for may never have come: what still waits for them asks again after a while.
      core.retryUndecryptable(db);
      inBackground(core.askForKeys());
      inBackground(core.answerCutShort());
      inBackground(core.uploadBackup());
    },
  } satisfies Partial<SyncDependencies>;
}

/** On a slow line, the keys for a large group are long on their way. */
const SHARING_TIMEOUT_MS = 20_000;

/** Keys are also shared while the socket is closed: a message sent over REST needs them. */
export function requestOver(transport: SyncTransport, { keys }: SyncApi): E2eeBinding["request"] {
  return async (frame) => {
    if (frame.type !== "keys.share") return transport.request(frame);
    if (transport.state === "open") return transport.request(frame, SHARING_TIMEOUT_MS);
    await keys.share(frame.shares);
  };
}

/** What fails here is tried again at the next connection. */
function inBackground(work: Promise<unknown>) {
  work.catch(() => {});
}
