import type { AppDatabase } from "../db/handle";
import { note, noted } from "../db/notes";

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
      const names: unknown = JSON.parse(noted(db, key) ?? "[]");
      return Array.isArray(names) ? names.filter((name) => typeof name === "string") : [];
    } catch {
      return [];
    }
  };
  return {
    has: (name) => read().includes(name),
    add(name) {
      const names = [...read().filter((other) => other !== name), name].slice(-limit);
      try {
        note(db, key, JSON.stringify(names));
      } catch {
        // As above.
      }
    },
  };
}
