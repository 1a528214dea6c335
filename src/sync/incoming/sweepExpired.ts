import type { MediaRef } from "../../db/contentMedia";
import { mediaOf } from "../../db/contentMedia";
import type { SyncContext } from "../dependencies";
import { sweepExpiredLocally, takeCleared } from "./expiry";

/** Takes away what has expired, been cleared or been seen once. Answers how many messages expired. */
export function sweepExpired(context: SyncContext, serverNow: number): number {
  const { db, account, log, onMessageGone, forgetMedia, sweepViewOnce } = context;
  try {
    const media: MediaRef[] = [];
    const expired = sweepExpiredLocally(db, serverNow, (content) => media.push(...mediaOf(content)));
    if (expired.length > 0) log("expired messages hidden", expired.length);
    const cleared = takeCleared(account);
    for (const messageId of [...expired, ...cleared.ids]) onMessageGone(messageId);

    media.push(...cleared.files, ...sweepViewOnce(serverNow));
    if (media.length > 0) forgetMedia(media);
    return expired.length;
  } catch (error) {
    log("expiry sweep failed", error);
    return 0;
  }
}
