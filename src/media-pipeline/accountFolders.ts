import { slotSuffix } from "../foundation/accountSlots";

/** Where an account keeps its files. What lies in the cache, the system may delete at any time. */
interface AccountFolders {
  /** What is still to be uploaded. */
  outbox: string;
  stickers: string;
  /** Plain copies of sealed files, named after their blob. */
  opened: string;
  /** Attachments opened in other apps: a folder for each blob, the file in it under its own name. */
  files: string;
  /** Copies made for the system's share sheet. */
  share: string;
}

export function foldersOf(slot?: string): AccountFolders {
  const suffix = slotSuffix(slot);
  return {
    outbox: `documents/outbox${suffix}`,
    stickers: `documents/stickers${suffix}`,
    opened: `cache/opened${suffix}`,
    files: `cache/files${suffix}`,
    share: `cache/share${suffix}`,
  };
}

/** Fixed for the life of the process, as the database is: changing accounts restarts the app. */
export const FOLDERS = foldersOf();
