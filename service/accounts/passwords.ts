/*
 * Turns passwords into strings of the form cost.salt.hash with scrypt, and checks a typed password
 * by deriving it again with the cost and salt kept in that string.
 */
import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";

// Simulated worlds make hundreds of accounts; theirs need no protection.
let cost = 2 ** 14;

/**
 * Affects only hashes made from now on; stored ones carry their own cost. scrypt needs a power of
 * two above 1.
 */
export function setPasswordCost(next: number) {
  cost = next;
}

export function hashPassword(password: string): string {
  const salt = randomBytes(16).toString("base64url");
  return `${cost}.${salt}.${derive(password, salt, cost)}`;
}

export function matchesPassword(password: string, stored: string): boolean {
  const [usedCost, salt, hash] = stored.split(".");
  // An emptied account has '' as its password, which splits into one part and so matches nothing.
  if (!hash) return false;
  return timingSafeEqual(Buffer.from(derive(password, salt, Number(usedCost))), Buffer.from(hash));
}

/**
 * NFKC makes an "é" typed as one character or as "e" plus an accent give the same hash.
 */
function derive(password: string, salt: string, n: number) {
  return scryptSync(password.normalize("NFKC"), salt, 32, { N: n }).toString("base64url");
}
