/*
 * Joins the subjects of the app to the connection, which gets them as one object of callbacks and
 * so need not import them. Some entries are the subjects' own functions; others add what the
 * connection does not know, such as the signed-in person or a toast. Those read the auth store at
 * the moment they are called, through withMe or getState, because this object is built once and
 * outlives a change of account.
 */
import { useAuthStore } from "../auth/authStore";
import { onStaleKeys } from "../auth/keys/keyCheck";
import { settleDoubtfulChange } from "../auth/updateMe";
import { useBroadcastStore } from "../broadcast/broadcastStore";
import { callNews, callsInConnection } from "../calls/callsInConnection";
import { attachCallKeys } from "../calls/keys/callKeyStore";
import { attachSealedMoments } from "../crypto/sealedMoments";
import { db } from "../db/connection";
import { getUser } from "../db/peopleQueries";
import { msg, t } from "../foundation/i18n";
import { attachSealedLocations } from "../location/sharing/sealedLocations";
import { sendOwedLockedChats } from "../locks/chatLock";
import { compressVideo } from "../media-pipeline/compressVideo";
import { forgetMedia, trimMediaCache } from "../media-pipeline/mediaCache";
import { stageThumb } from "../media-pipeline/previewImage";
import { keepOpened, sealFile, stageOpened } from "../media-pipeline/sealedMedia";
import { tooLargeText } from "../media-pipeline/sizeLimit";
import {
  fileExists,
  releaseStaged,
  resolveStaged,
  stagedInUse,
  sweepOutbox,
} from "../media-pipeline/staging";
import { TooLargeError, uploadFile } from "../media-pipeline/transfer";
import { sweepViewOnce } from "../media-pipeline/viewOnceOpens";
import { reportViewOnceOpens } from "../media-pipeline/viewOnceReports";
import type { PublicUser } from "../model/account";
import { takeBackDoubtful } from "../moments/compose/doubtfulMoments";
import { onConversationGone, onMessageGone } from "../notifications/gone";
import { notifyInPage } from "../notifications/inPage";
import { repeatLostBlocks } from "../people/blocking";
import { stickerBackup } from "../stickers/stickerBackup";
import type { ConnectionParts } from "../sync/connectionParts";
import type { RefusedOperation } from "../sync/dependencies";
import { getEngine } from "../sync/engineInUse";
import { toast } from "../ui/toast";

/**
 * The Record type demands a text for each operation that can be refused. They are translated by t
 * only when shown, so they follow the language of that moment.
 */
const REFUSALS: Record<RefusedOperation, string> = {
  delete: msg("That message could not be deleted for everyone, so it is back"),
  edit: msg("This message can no longer be edited"),
  reaction: msg("Your reaction could not be sent"),
};

/** What the subjects of the app add to the connection. */
export const connectionParts: ConnectionParts = {
  calls: callsInConnection,
  ...callNews,
  stickers: stickerBackup,
  attach: [
    attachCallKeys,
    attachSealedLocations,
    (transport, phone) =>
      attachSealedMoments(transport, { ...phone, now: () => getEngine().serverNow(), forget: forgetMedia }),
    ...notifyInPage,
  ],
  hydrate: [(db) => useBroadcastStore.getState().hydrate(db)],
  // The refresh goes on in the background; the caller gets nothing to wait for.
  onSuspectAuth: () => void useAuthStore.getState().refreshMe(),
  onStaleKeys,
  onMeUpdated,

  // The spec may name a staged file, so its uri is resolved just before the upload, in a copy that
  // leaves the caller's spec as it was.
  uploadFile: (spec, onProgress) =>
    tellIfTooLarge(uploadFile({ ...spec, uri: resolveStaged(spec.uri) }, onProgress)),
  sealFile: (...file) => tellIfTooLarge(sealFile(...file)),
  makeThumb: stageThumb,
  releaseFile: releaseStaged,
  // What is in use is read from the database right at the sweep, not kept from earlier, since
  // messages may have been queued in the meantime.
  sweepStagedFiles: (db) => void sweepOutbox(stagedInUse(db)),
  compressFile: compressVideo,
  // Without a signed-in person withMe answers undefined, and the caller still gets a list, an
  // empty one.
  sweepViewOnce: (serverNow) => withMe((meId) => sweepViewOnce(db, meId, serverNow)) ?? [],
  // Nothing here is awaited, so a slow step does not hold up those after it.
  onSynced() {
    settleDoubtfulChange();
    void repeatLostBlocks();
    sendOwedLockedChats();
    withMe((meId) => void reportViewOnceOpens(db, meId));
    takeBackDoubtful(db).catch(() => {}); // until the next connection
  },
  ...{ fileExists, keepOpened, stageOpened, forgetMedia, trimMediaCache },

  onMomentReacted(userId, emoji) {
    // "Ada Lovelace" becomes "Ada". The || also catches an empty first part, which ?? would let
    // through, so the toast never starts without a name.
    const name = getUser(db, userId)?.displayName.split(" ")[0] || t("Someone");
    toast(t("{name} reacted {emoji} to your Moment", { name, emoji }));
  },
  onRefused: (operation) => toast(t(REFUSALS[operation]), "error"),
  ...{ onMessageGone, onConversationGone },
};

/** Only videos get this far: how small they become is known once they are made smaller. */
async function tellIfTooLarge<Result>(sending: Promise<Result>): Promise<Result> {
  // The await is needed inside the try: a promise returned as it is would fail outside of it, and
  // the catch would not run.
  try {
    return await sending;
  } catch (error) {
    // The toast is only an addition. The error is thrown again, so the caller still learns that
    // the sending failed.
    if (error instanceof TooLargeError) toast(tooLargeText([t("Video")]), "error");
    throw error;
  }
}

/**
 * Runs the work with the id of whoever is signed in now, or skips it and answers undefined.
 */
function withMe<Result>(work: (meId: string) => Result): Result | undefined {
  const { me } = useAuthStore.getState();
  return me ? work(me.id) : undefined;
}

/** Others see the profile alone; the person's own settings stay as they are. */
function onMeUpdated(profile: PublicUser) {
  // News of a profile can arrive when nobody is signed in, and is then dropped.
  const { me, setMe } = useAuthStore.getState();
  if (!me) return;
  // Picked by name, so other fields of the profile do not reach the store. A new field that others
  // may see has to be added here and in setMe below.
  const { displayName, avatarBlobId, locationSharing, status, bio, city, birthday, links, coverBlobId } =
    profile;
  setMe({
    ...me,
    ...{ displayName, avatarBlobId, locationSharing, status, bio, city, birthday, links, coverBlobId },
  });
}
