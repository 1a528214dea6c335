import { File, Paths } from "expo-file-system";
import type { DocumentTexts } from "./contracts";

export const documents: DocumentTexts = {
  read(name) {
    const file = documentFile(name);
    if (file.exists) return file.textSync();
    // Moving over an existing file deletes it first: after a crash in between, only the new copy is left.
    const written = temporaryFile(name);
    return written.exists ? written.textSync() : null;
  },
  write(name, text) {
    const temporary = temporaryFile(name);
    temporary.writeSync(text);
    temporary.moveSync(documentFile(name), { overwrite: true });
  },
  delete(name) {
    for (const file of [temporaryFile(name), documentFile(name)]) {
      if (file.exists) file.delete();
    }
  },
};

function documentFile(name: string) {
  return new File(Paths.document, name);
}

function temporaryFile(name: string) {
  return new File(Paths.document, `${name}.new`);
}
