import type { SecureStore } from "./contracts";

const SEALING_KEY = "sealing-key";

interface SealedText {
  nonce: Uint8Array<ArrayBuffer>;
  sealed: ArrayBuffer;
}

/**
 * A page has no secret storage, so texts lie in IndexedDB, sealed with a key that the browser keeps but never
 * hands out: a copied profile folder or a database viewer shows no token.
 */
export const secureStore: SecureStore = {
  async get(key) {
    const entry = await run<SealedText | undefined>("readonly", (store) => store.get(nameOf(key)));
    if (!entry) return null;
    const text = await crypto.subtle.decrypt(sealedFor(key, entry.nonce), await sealingKey(), entry.sealed);
    return new TextDecoder().decode(text);
  },
  async set(key, value) {
    keepStorage();
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    const text = new TextEncoder().encode(value);
    const sealed = await crypto.subtle.encrypt(sealedFor(key, nonce), await sealingKey(), text);
    await run("readwrite", (store) => store.put({ nonce, sealed } satisfies SealedText, nameOf(key)));
  },
  async delete(key) {
    await run("readwrite", (store) => store.delete(nameOf(key)));
  },
};

let isAsked = false;

/**
 * Whoever stores a secret has an account here, with keys and messages that may exist nowhere else. A browser that
 * runs short of space deletes everything of a site at once, unless the site has asked it not to.
 */
function keepStorage() {
  if (isAsked) return;
  isAsked = true;
  navigator.storage.persist().catch(() => {}); // it may refuse; then nothing can be done
}

function nameOf(key: string) {
  return `text:${key}`;
}

/** Bound to its name: a text moved to another entry does not open there. */
function sealedFor(key: string, nonce: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: "AES-GCM", iv: nonce, additionalData: new TextEncoder().encode(key) };
}

async function sealingKey(): Promise<CryptoKey> {
  const stored = await run<CryptoKey | undefined>("readonly", (store) => store.get(SEALING_KEY));
  if (stored) return stored;
  const fresh = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
    "encrypt",
    "decrypt",
  ]);
  // Two callers may get here together: the first key stored is the one that both use.
  return run<CryptoKey>("readwrite", (store) => {
    const existing = store.get(SEALING_KEY);
    existing.onsuccess = () => {
      if (!existing.result) store.put(fresh, SEALING_KEY);
    };
    return existing;
  }).then((first) => first ?? fresh);
}

async function run<Result>(
  mode: IDBTransactionMode,
  act: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await openDatabase();
  return new Promise((resolve, reject) => {
    const transaction = database.transaction("secrets", mode);
    const request = act(transaction.objectStore("secrets"));
    transaction.oncomplete = () => resolve(request.result);
    transaction.onabort = () => reject(transaction.error ?? new Error("The browser's storage refused"));
  });
}

let opening: Promise<IDBDatabase> | null = null;

function openDatabase(): Promise<IDBDatabase> {
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open("tolvex-secrets", 1);
    request.onupgradeneeded = () => request.result.createObjectStore("secrets");
    request.onsuccess = () => {
      // The browser may close it at any time, for instance when the user clears site data.
      request.result.onclose = () => {
        opening = null;
      };
      resolve(request.result);
    };
    request.onerror = () => reject(request.error);
  }).catch((error) => {
    opening = null;
    throw error;
  });
  return opening;
}
