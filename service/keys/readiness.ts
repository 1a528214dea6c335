import { understandsFor } from "../../src/model/compat";
import type { Store } from "../store";

/**
 * Whose devices cannot open sealed things yet. Reactions, moments, positions and calls all ask here, so that
 * the people whom the app names to its user are the same everywhere.
 */
export function waitingForKeys(store: Store, userIds: string[]): string[] {
  return userIds.filter((userId) => !isReady(store, userId));
}

function isReady(store: Store, userId: string): boolean {
  const hasKeys = store.first(
    `select 1 from identity_keys join devices using (user_id) join device_keys on device_id = devices.id
     where user_id = ?`,
    userId,
  );
  if (!hasKeys) return false;
  const devices = store.all<{ app_version: string }>(
    "select distinct app_version from devices where user_id = ?",
    userId,
  );
  return devices.every(({ app_version }) => {
    const { sealedReactions, sealedMoments, sealedLocations, callKeys } = understandsFor(app_version);
    return sealedReactions && sealedMoments && sealedLocations && callKeys;
  });
}
