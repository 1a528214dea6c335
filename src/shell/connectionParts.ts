import { useAuthStore } from "../auth/authStore";
import { db } from "../db/connection";
import { getUser } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { forgetMedia, trimMediaCache } from "../media-pipeline/mediaCache";
import { prepareDownloadedImage } from "../media-pipeline/prepareImage";
import { keepOpened, sealFile } from "../media-pipeline/sealedMedia";
import {
  fileExists,
  releaseStaged,
  resolveStaged,
  stagedInUse,
  sweepOutbox,
} from "../media-pipeline/staging";
import { uploadFile } from "../media-pipeline/transfer";
import type { PublicUser } from "../model/account";
import type { ConnectionParts } from "../sync/connectionParts";
import { toast } from "../ui/toast";

/** Of the small picture beside a sealed one, in pixels. */
const THUMB_EDGE = 512;

/** What the subjects of the app add to the connection. */
export const connectionParts: ConnectionParts = {
  onSuspectAuth: () => void useAuthStore.getState().refreshMe(),
  onMeUpdated,

  uploadFile: (spec, onProgress) => uploadFile({ ...spec, uri: resolveStaged(spec.uri) }, onProgress),
  makeThumb: (uri) => prepareDownloadedImage(resolveStaged(uri), THUMB_EDGE).catch(() => null),
  releaseFile: releaseStaged,
  sweepStagedFiles: (db) => void sweepOutbox(stagedInUse(db)),
  ...{ fileExists, sealFile, keepOpened, forgetMedia, trimMediaCache },

  onMomentReacted(userId, emoji) {
    const name = getUser(db, userId)?.displayName.split(" ")[0] || t("Someone");
    toast(t("{name} reacted {emoji} to your Moment", { name, emoji }));
  },
  onRefused(operation) {
    const text =
      operation === "delete"
        ? t("That message could not be deleted for everyone, so it is back")
        : t("Your reaction could not be sent");
    toast(text, "error");
  },
};

/** Others see the profile alone; the person's own settings stay as they are. */
function onMeUpdated(profile: PublicUser) {
  const { me, setMe } = useAuthStore.getState();
  if (!me) return;
  const { displayName, avatarBlobId, locationSharing, status, bio, city, birthday, links, coverBlobId } =
    profile;
  setMe({
    ...me,
    ...{ displayName, avatarBlobId, locationSharing, status, bio, city, birthday, links, coverBlobId },
  });
}
