import { concat, fromB64, sha512, toB64, utf8 } from "./primitives";
import { e2eeSession } from "./session";

/** One of the two people who compare their codes. */
interface CodeSide {
  userId: string;
  identityKey: Uint8Array;
}

const QR_START = "tolvex-sc:1:";
const HASHES = 5200;
const HASHES_PER_PAUSE = 250;
const GROUP_BYTES = 5;
const GROUPS_PER_SIDE = 6;

/** The 60 digits that both people see when nobody sits between them. Null while this device has no keys. */
export async function securityCode(userId: string, identityKey: string): Promise<string | null> {
  const session = e2eeSession();
  if (!session) return null;
  const own = { userId: session.userId, identityKey: session.identity.publicKey };
  return safetyNumberSoon(own, { userId, identityKey: fromB64(identityKey) });
}

export function safetyNumber(one: CodeSide, other: CodeSide): string {
  return joinDigits([one, other].map((side) => digitsOf(side)));
}

/** The same with pauses, so that the screen keeps drawing. */
export async function safetyNumberSoon(one: CodeSide, other: CodeSide): Promise<string> {
  return joinDigits([await digitsSoon(one), await digitsSoon(other)]);
}

export function securityQr(code: string, userId: string, otherUserId: string): string {
  return `${QR_START}${withoutSpaces(code)}:${[userId, otherUserId].sort().join(":")}`;
}

export function checkScanned(
  text: string,
  ownCode: string,
  userId: string,
  otherUserId: string,
): "not-a-code" | "other-people" | "mismatch" | "match" {
  if (!text.startsWith(QR_START)) return "not-a-code";
  const [digits, ...userIds] = text.slice(QR_START.length).split(":");
  if (!/^\d{60}$/.test(digits) || userIds.length !== 2 || userIds.includes("")) return "not-a-code";
  if (userIds.sort().join(":") !== [userId, otherUserId].sort().join(":")) return "other-people";
  return digits === withoutSpaces(ownCode) ? "match" : "mismatch";
}

const knownDigits = new Map<string, string>();

function digitsOf(side: CodeSide) {
  const hashing = hash(side);
  let step = hashing.next();
  while (!step.done) step = hashing.next();
  return step.value;
}

async function digitsSoon(side: CodeSide) {
  const hashing = hash(side);
  let step = hashing.next();
  while (!step.done) {
    await new Promise((resolve) => setTimeout(resolve, 0));
    step = hashing.next();
  }
  return step.value;
}

/** So many hashes make it dear to search for a key whose digits look like somebody's. Stops for pauses. */
function* hash({ userId, identityKey }: CodeSide): Generator<void, string> {
  const name = `${userId}:${toB64(identityKey)}`;
  const known = knownDigits.get(name);
  if (known) return known;

  let digest = sha512(concat(new Uint8Array(2), identityKey, utf8(userId)));
  for (let count = 1; count < HASHES; count++) {
    digest = sha512(concat(digest, identityKey));
    if (count % HASHES_PER_PAUSE === 0) yield;
  }
  const digits = Array.from({ length: GROUPS_PER_SIDE }, (_, group) =>
    fiveDigits(digest.subarray(group * GROUP_BYTES, (group + 1) * GROUP_BYTES)),
  ).join("");
  knownDigits.set(name, digits);
  return digits;
}

function fiveDigits(bytes: Uint8Array) {
  const value = bytes.reduce((total, byte) => total * 256 + byte, 0);
  return String(value % 100_000).padStart(5, "0");
}

/** Sorted, so that both people get the same. */
function joinDigits(sides: string[]) {
  return sides.sort().join("").match(/\d{5}/g)!.join(" ");
}

function withoutSpaces(code: string) {
  return code.replace(/\s/g, "");
}
