/*
 * Hashes paths and contents together, walking folders recursively, so that a renamed file counts
 * as a change too.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { root } from "./toolchain.mjs";

/** Another one as soon as anything in these files and folders changes, tests aside. */
export function fingerprintOf(paths) {
  const hash = createHash("sha256");
  for (const path of paths) addTo(hash, path);
  return hash.digest("hex");
}

function addTo(hash, path) {
  const full = join(root, path);
  if (!existsSync(full) || /\.(test|node)\.tsx?$/.test(path)) return;
  if (statSync(full).isDirectory()) {
    // Sorted, because the order of a folder's listing may differ between file systems.
    for (const name of readdirSync(full).sort()) addTo(hash, `${path}/${name}`);
  } else {
    // The zero bytes keep path and content apart: "ab" with "c" would otherwise hash like "a" with
    // "bc".
    hash.update(path).update("\0").update(readFileSync(full)).update("\0");
  }
}
