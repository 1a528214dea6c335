import { t } from "../../foundation/i18n";
import type { ViewOnceState } from "../../media-pipeline/viewOnce";

/** Why a view-once message does not open here; `view` is null where there is no such message. */
export function whyClosed(view: ViewOnceState | null): string {
  const isVideo = view?.media === "video";
  if (!view || view.deleted) {
    return isVideo ? t("This video is no longer here.") : t("This photo is no longer here.");
  }
  if (view.mine) {
    return isVideo
      ? t("You sent this view-once video. It stays closed for you.")
      : t("You sent this view-once photo. It stays closed for you.");
  }
  if (view.openedByMe) {
    return isVideo
      ? t("You already opened this view-once video.")
      : t("You already opened this view-once photo.");
  }
  if (view.expired) {
    return isVideo
      ? t("This view-once video expired before it was opened.")
      : t("This view-once photo expired before it was opened.");
  }
  return isVideo
    ? t("This view-once video can no longer be opened.")
    : t("This view-once photo can no longer be opened.");
}
