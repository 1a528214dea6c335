/*
 * Keeps files in a fresh folder under the system's temporary one, and deletes it when the process
 * exits. Places pass through `pathAt`, which turns the short form into a path; targets of copies,
 * moves and new files pass through `targetAt`, which also makes their folders. A new file grows
 * under a name ending in `UNFINISHED` and gets its real one in `finish`.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { open } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { type FilePlace, type FileStore, UNFINISHED } from "./fileContracts";

const root = mkdtempSync(join(tmpdir(), "tolvex-files-"));
process.on("exit", () => rmSync(root, { recursive: true, force: true }));

/** Named as on the phone. */
const FOLDERS: Record<string, string> = { documents: join(root, "files"), cache: join(root, "cache") };

export const fileStore: FileStore = {
  addressOf: (place) => pathToFileURL(pathAt(place)).href,
  ownPlace,
  isTemporary: (place) => ownPlace(place)?.startsWith("cache/") ?? false,

  size(place) {
    // A folder gives null, just as a missing entry does.
    const facts = statSync(pathAt(place), { throwIfNoEntry: false });
    return facts?.isFile() ? facts.size : null;
  },
  list(folder) {
    const path = pathAt(folder);
    if (!existsSync(path)) return [];
    const entries = readdirSync(path, { recursive: true, withFileTypes: true });
    return entries
      .filter((entry) => entry.isFile())
      .map((entry) => {
        const file = join(entry.parentPath, entry.name);
        const { size, mtimeMs } = statSync(file);
        return { name: relative(path, file), size, modifiedAt: mtimeMs };
      });
  },
  names(folder) {
    const path = pathAt(folder);
    const entries = existsSync(path) ? readdirSync(path, { withFileTypes: true }) : [];
    return entries.filter((entry) => entry.isFile()).map(({ name }) => name);
  },

  copy: (from, to) => copyFileSync(pathAt(from), targetAt(to)),
  move: (from, to) => renameSync(pathAt(from), targetAt(to)),
  delete: (place) => rmSync(pathAt(place), { recursive: true, force: true }),

  async read(place) {
    const handle = await open(pathAt(place));
    return {
      size: (await handle.stat()).size,
      async read(offset, length) {
        // Near the end fewer bytes come than asked for: 10 from offset 95 of a 100-byte file give
        // 5, and the unused rest is cut off.
        const { buffer, bytesRead } = await handle.read(new Uint8Array(length), 0, length, offset);
        return buffer.subarray(0, bytesRead);
      },
      close: () => void handle.close(),
    };
  },

  async write(place) {
    const path = targetAt(place + UNFINISHED);
    const handle = await open(path, "w");
    return {
      append: async (bytes) => void (await handle.write(bytes)),
      async finish() {
        await handle.close();
        // Until this rename, an older file at the place stays as it was; the rename replaces it.
        renameSync(path, pathAt(place));
      },
      cancel() {
        void handle.close();
        rmSync(path, { force: true });
      },
    };
  },

  async patch(place, patches) {
    // "r+" neither empties the file nor creates it, so a missing one fails here.
    const handle = await open(pathAt(place), "r+");
    for (const { offset, bytes } of patches) await handle.write(bytes, 0, bytes.length, offset);
    await handle.close();
  },
  async saved() {},
};

export function pathAt(place: FilePlace): string {
  const [folder, ...names] = place.split("/");
  // "cache/a/b.jpg" becomes a/b.jpg in the cache folder. Asking for own keys keeps a first part
  // like "constructor" from matching what every object inherits.
  if (Object.hasOwn(FOLDERS, folder)) return join(FOLDERS[folder], ...names);
  return place.startsWith("file:") ? fileURLToPath(place) : place;
}

function targetAt(place: FilePlace) {
  const path = pathAt(place);
  mkdirSync(dirname(path), { recursive: true });
  return path;
}

function ownPlace(place: FilePlace): FilePlace | null {
  const path = pathAt(place);
  // The slash keeps a neighbour such as "cache2" from passing as "cache"; the folder itself gets
  // null as well.
  const folder = Object.keys(FOLDERS).find((name) => path.startsWith(`${FOLDERS[name]}/`));
  // The rest still begins with its slash, so "cache" and "/a.jpg" join to "cache/a.jpg".
  return folder ? folder + path.slice(FOLDERS[folder].length) : null;
}
