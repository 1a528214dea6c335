type RandomBytes = (count: number) => Uint8Array;

export const UUID_RE = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;

let randomBytes: RandomBytes = globalRandomBytes;
let lastTime = 0;
let lastCounter = 0;

/** The phone's script engine has no generator of its own, so start-up installs one before anything asks. */
export function setRandomBytes(source: RandomBytes) {
  randomBytes = source;
}

/** Every key, nonce and id of the app is drawn from here. */
export function secureRandomBytes(count: number): Uint8Array {
  return randomBytes(count);
}

/**
 * A new id. Within one process ids rise strictly in the order they were made, also when the clock stands
 * still or goes back: then a counter goes on, and the time moves ahead by itself when the counter is full.
 */
export function uuidv7(now = Date.now()): string {
  const random = secureRandomBytes(10);
  const time = Math.max(0, Math.floor(now));
  if (time > lastTime) {
    lastTime = time;
    lastCounter = (random[0] * 16 + (random[1] >> 4)) % 4096;
  } else {
    lastCounter = (lastCounter + 1) % 4096;
    if (lastCounter === 0) lastTime += 1;
  }

  const timeHex = lastTime.toString(16).padStart(12, "0");
  const version = (0x7000 | lastCounter).toString(16);
  const tail = hex([0x80 | (random[2] & 0x3f), ...random.subarray(3)]);
  return `${timeHex.slice(0, 8)}-${timeHex.slice(8)}-${version}-${tail.slice(0, 4)}-${tail.slice(4)}`;
}

/** When an id was made, in milliseconds since 1970. */
export function uuidv7Time(id: string): number {
  return Number.parseInt(id.replace(/-/g, "").slice(0, 12), 16);
}

function hex(bytes: number[]) {
  return bytes.map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

function globalRandomBytes(count: number) {
  if (!globalThis.crypto?.getRandomValues) {
    throw new Error("No cryptographic random generator is available: call setRandomBytes first");
  }
  return globalThis.crypto.getRandomValues(new Uint8Array(count));
}
