import { eq } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { kv } from "../db/schema/queues";

export interface RecentNames {
  has(name: string): boolean;
  add(name: string): void;
}

/**
 * The last names of a kind, in the account's database: the app may have ended since, and the system delivers pushes
 * and answers more than once. A database that fails forgets them, which is no reason to do less.
 */
export function recentNames(db: AppDatabase, key: string, limit: number): RecentNames {
  const read = (): string[] => {
    try {
      const row = db.select({ value: kv.value }).from(kv).where(eq(kv.key, key)).get();
      const names: unknown = JSON.parse(row?.value ?? "[]");
      return Array.isArray(names) ? names.filter((name) => typeof name === "string") : [];
    } catch {
      return [];
    }
  };
  return {
    has: (name) => read().includes(name),
    add(name) {
      const value = JSON.stringify([...read().filter((other) => other !== name), name].slice(-limit));
      try {
        db.insert(kv).values({ key, value }).onConflictDoUpdate({ target: kv.key, set: { value } }).run();
      } catch {
        // As above.
      }
    },
  };
}
