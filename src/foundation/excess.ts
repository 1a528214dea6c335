import { LIMITS } from "../model/limits";
import { tn } from "./i18n";

// What somebody writes or pastes is taken whole. Only when it is to leave does its length matter.

/** By how many letters a text is too long to be sent. */
export function excessOf(text: string, limit: number = LIMITS.MAX_TEXT_CHARS): number {
  return Math.max(0, text.trim().length - limit);
}

export function excessText(excess: number): string {
  return tn(excess, "1 character too long", "{count} characters too long");
}
