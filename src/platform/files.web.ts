import type { DocumentTexts } from "./contracts";

/** The browser's own files cannot be read synchronously at start; these texts are small and hold no secrets. */
export const documents: DocumentTexts = {
  read: (name) => localStorage.getItem(entryOf(name)),
  write: (name, text) => localStorage.setItem(entryOf(name), text),
  delete: (name) => localStorage.removeItem(entryOf(name)),
};

function entryOf(name: string) {
  return `document:${name}`;
}
