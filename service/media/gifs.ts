/*
 * Lists and serves the animated pictures of one folder. The folder is read at each request, so
 * files can be added or removed while the service runs. A search matches the titles made from the
 * file names, and each picture's size comes from its first bytes.
 */
import { closeSync, existsSync, openSync, readdirSync, readFileSync, readSync } from "node:fs";
import { join, resolve } from "node:path";
import { LIMITS } from "../../src/model/limits";
import { GifsQuery, type GifsResponse, type GifView } from "../../src/model/media";
import { FileAnswer, signedIn } from "../endpoint";
import { checked, Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Settings } from "../settings";
import { webpSize } from "./webp";

/** Animated pictures that whoever runs the service has put into a folder, found by their file names. */
export const gifEndpoints = [
  signedIn("GET /gifs", null, ({ settings }, _, { query }): GifsResponse => {
    const { q = "", offset = 0 } = checked(GifsQuery, query);
    const wanted = q.toLowerCase();
    const names = gifNames(settings).filter((name) => titleOf(name).toLowerCase().includes(wanted));
    const next = offset + LIMITS.GIF_PAGE_SIZE;
    // The offset counts names, not pictures. If one of the names on a page is no real picture, the
    // page is one shorter, but the next still starts at the right place.
    return {
      gifs: names.slice(offset, next).flatMap((name) => gifView(settings, name) ?? []),
      next: next < names.length && next <= LIMITS.MAX_GIF_OFFSET ? next : null,
    };
  }),

  signedIn("GET /gifs/{name}", null, ({ settings }, _, { path }) => {
    // The name must equal one that the folder lists, so something like `../x` can't lead out of
    // it.
    if (!gifNames(settings).includes(path.name)) throw notFound();
    return new FileAnswer(readFileSync(join(settings.gifs!, path.name)), { "content-type": "image/webp" });
  }),
];

/** What `scripts/gifs.mjs` draws. */
const OWN_GIFS = resolve("assets/art-built/gifs");

/** The `gifs` folder of whoever runs the service, or else what comes with it. */
export function gifFolder(dataDir: string): string {
  const folder = join(dataDir, "gifs");
  return existsSync(folder) ? folder : OWN_GIFS;
}

function gifNames({ gifs }: Settings): string[] {
  if (!gifs || !existsSync(gifs)) throw new Failure("not_configured", MESSAGES.noGifs);
  // Sorted, because an offset means something only if the order stays the same between requests.
  return readdirSync(gifs)
    .filter((name) => name.endsWith(".webp"))
    .sort();
}

/** Null for a file that only calls itself a picture. */
function gifView({ gifs }: Settings, name: string): GifView | null {
  const size = webpSize(firstBytes(join(gifs!, name)));
  if (!size) return null;
  // File names may hold spaces or `#`, which would break the path if left as they are.
  const picture = { path: `/v1/gifs/${encodeURIComponent(name)}`, ...size };
  return { id: name, title: titleOf(name), preview: picture, full: picture };
}

/**
 * `happy-cat__2.webp` becomes "happy cat 2".
 */
function titleOf(name: string): string {
  return name.replace(/\.webp$/, "").replace(/[-_]+/g, " ");
}

function firstBytes(path: string): Uint8Array {
  const bytes = new Uint8Array(30);
  const file = openSync(path, "r");
  try {
    // A file shorter than 30 bytes gives only what it has, without zeros at the end.
    return bytes.subarray(0, readSync(file, bytes));
  } finally {
    closeSync(file);
  }
}
