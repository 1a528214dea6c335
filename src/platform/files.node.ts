import { existsSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DocumentTexts } from "./contracts";

const folder = mkdtempSync(join(tmpdir(), "tolvex-documents-"));
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));

export const documents: DocumentTexts = {
  read(name) {
    const path = join(folder, name);
    return existsSync(path) ? readFileSync(path, "utf8") : null;
  },
  write(name, text) {
    const path = join(folder, name);
    writeFileSync(`${path}.new`, text);
    renameSync(`${path}.new`, path);
  },
  delete(name) {
    rmSync(join(folder, name), { force: true });
  },
};
