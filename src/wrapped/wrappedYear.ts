import { createContext, useContext } from "react";
import type { User } from "../db/peopleQueries";
import type { WrappedStats } from "./wrappedOf";

/** What the slides tell of. */
export interface WrappedYear {
  year: number;
  stats: WrappedStats;
  /** Of the chat. */
  title: string;
  /** "You", or a first name. */
  nameOf(userId: string): string;
  userOf(userId: string): User | undefined;
  isMe(userId: string): boolean;
}

export const WrappedYearContext = createContext<WrappedYear | null>(null);

export function useWrappedYear(): WrappedYear {
  const year = useContext(WrappedYearContext);
  if (!year) throw new Error("Only on the slides of a year");
  return year;
}
