/*
 * Keeps files in the app's own folders through expo-file-system. `fileAt` turns a short form or an
 * address into a file, and `ownPlace` goes the other way. New files are written beside their place
 * under a name ending in `UNFINISHED`, then moved there by `finish`, so a half-written one never
 * stands under the real name.
 */
import { Directory, File, FileMode, Paths } from "expo-file-system";
import { type FilePlace, type FileStore, type ListedFile, NoRoomError, UNFINISHED } from "./fileContracts";

export const fileStore: FileStore = {
  addressOf: (place) => fileAt(place).uri,
  ownPlace,
  // A place outside the app's folders becomes an empty text here, which doesn't match, so it is
  // never temporary.
  isTemporary: (place) => /^(cache|tmp)\//.test(ownPlace(place) ?? ""),

  size(place) {
    const file = fileAt(place);
    return file.exists ? file.size : null;
  },
  list: (folder) => filesIn(new Directory(fileAt(folder).uri), ""),
  names(folder) {
    const directory = new Directory(fileAt(folder).uri);
    const entries = directory.exists ? directory.list() : [];
    return entries.filter((entry) => entry instanceof File).map(({ name }) => name);
  },

  copy: (from, to) => fileAt(from).copySync(targetAt(to), { overwrite: true }),
  move: (from, to) => fileAt(from).moveSync(targetAt(to), { overwrite: true }),
  delete(place) {
    const file = fileAt(place);
    // A place doesn't tell whether it names a file or a folder, so the same address is tried as
    // both.
    const folder = new Directory(file.uri);
    if (file.exists) file.delete();
    else if (folder.exists) folder.delete();
  },

  async read(place) {
    const handle = fileAt(place).open(FileMode.ReadOnly);
    return {
      size: handle.size ?? 0,
      read(offset, length) {
        // The position belongs to the handle and not to the call, so each read has to set it
        // first.
        handle.offset = offset;
        return handle.readBytes(length);
      },
      close: () => handle.close(),
    };
  },

  async write(place) {
    const file = targetAt(place + UNFINISHED);
    file.create({ overwrite: true });
    const handle = file.open(FileMode.WriteOnly);
    return {
      async append(bytes) {
        try {
          await handle.writeBytes(bytes);
        } catch (cause) {
          // A full disk is known only by the error's text; any other error goes on unchanged.
          throw /ENOSPC|No space left/.test(String(cause)) ? new NoRoomError() : cause;
        }
      },
      async finish() {
        handle.close();
        file.moveSync(fileAt(place), { overwrite: true });
      },
      cancel() {
        handle.close();
        if (file.exists) file.delete();
      },
    };
  },

  async patch(place, patches) {
    const handle = fileAt(place).open(FileMode.ReadWrite);
    try {
      for (const { offset, bytes } of patches) {
        handle.offset = offset;
        await handle.writeBytes(bytes);
      }
    } finally {
      // Closes the handle when a write fails, too; patches written before that stay in the file.
      handle.close();
    }
  },
  async saved() {},
};

/** By the first part of the short form. */
const FOLDERS: Record<string, Directory> = { documents: Paths.document, cache: Paths.cache };
// Where the documents have this name, the system keeps files for a while in a folder beside them.
if (/\/Documents\/?$/.test(Paths.document.uri)) {
  FOLDERS.tmp = new Directory(Paths.document.parentDirectory, "tmp");
}

function fileAt(place: FilePlace): File {
  const [folder, ...names] = place.split("/");
  // Without a known folder in front, the whole place is taken as an address.
  return Object.hasOwn(FOLDERS, folder) ? new File(FOLDERS[folder], ...names) : new File(place);
}

function targetAt(place: FilePlace): File {
  const file = fileAt(place);
  file.parentDirectory.create({ intermediates: true, idempotent: true });
  return file;
}

function ownPlace(place: FilePlace): FilePlace | null {
  const address = canonical(fileAt(place).uri);
  // "documents/../x" begins like a place in the documents but leads out of them, so the comparison
  // below would wrongly accept it.
  if (address.split("/").includes("..")) return null;
  for (const [name, folder] of Object.entries(FOLDERS)) {
    // Ends the root in exactly one slash, so that "cache2" isn't taken for "cache" and the slice
    // starts right at the name.
    const root = canonical(folder.uri).replace(/\/*$/, "/");
    if (address.startsWith(root)) return `${name}/${address.slice(root.length)}`;
  }
  return null;
}

/** One folder can have two addresses: /private/var is also called /var. */
function canonical(address: string) {
  // Decoded, an address with "%20" and one with a space compare as equal.
  return decodeURIComponent(address).replace("file:///private/var/", "file:///var/");
}

function filesIn(folder: Directory, path: string): ListedFile[] {
  if (!folder.exists) return [];
  return folder.list().flatMap((entry) => {
    // `path` holds the folders passed so far: in "a/", the file "b.jpg" is listed as "a/b.jpg".
    const name = path + entry.name;
    if (entry instanceof Directory) return filesIn(entry, `${name}/`);
    // Each reading asks the system, and most callers want the name alone.
    return {
      name,
      get size() {
        return entry.size;
      },
      get modifiedAt() {
        return entry.modificationTime ?? 0;
      },
    };
  });
}
