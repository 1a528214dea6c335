import { activeSlot, databaseName, RUNNING_SLOT, slotKey } from "../../foundation/accountSlots";
import { secureStorage } from "../../foundation/secureStorage";
import { foldersOf } from "../../media-pipeline/accountFolders";
import type { Me } from "../../model/account";
import { deleteDatabaseFiles } from "../../platform/database";
import { fileStore } from "../../platform/fileStore";
import { pictureCache } from "../../platform/pictureCache";
import { parseUser } from "../storedSignIn";

/** Everything that is stored for one account. */
const SECRETS = ["token", "deviceId", "me", "apiUrl", "e2ee", "e2eeAside", "liveShareWindow"];

export async function meOf(slot: string): Promise<Me | null> {
  return parseUser(await secureStorage.get(slotKey("me", slot)).catch(() => null));
}

/** Only when both entries could be read: a slot whose secrets are out of reach still belongs to somebody. */
export async function signedOutSlot(slot: string): Promise<boolean> {
  try {
    const entries = ["token", "me"].map((name) => secureStorage.get(slotKey(name, slot)));
    return (await Promise.all(entries)).every((entry) => !entry);
  } catch {
    return false;
  }
}

export async function forgetSlotKeys(slot: string) {
  await Promise.allSettled(SECRETS.map((name) => secureStorage.delete(slotKey(name, slot))));
}

/** Never those of the account in use, or of the one whose database is still open. */
export function deleteSlotFiles(slot: string) {
  if (slot === activeSlot() || slot === RUNNING_SLOT) return;
  deleteDatabaseFiles(databaseName(slot));
  for (const folder of Object.values(foldersOf(slot))) {
    try {
      fileStore.delete(folder);
    } catch {
      // The others go all the same.
    }
  }
  pictureCache.clear().catch(() => {}); // one for all accounts; what else was in it comes again
}
