import { useSyncExternalStore } from "react";
import { callPages } from "./callPages";

/** A page takes a moment to come. Until then, asking again means the same. */
const OPENING_MS = 1500;

const mounted = new Map<string, number>();
const listeners = new Set<() => void>();
let opening: { conversationId: string; at: number } | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

/** The way to a call, for everybody who leads there. To a page that is open below it goes back. */
export function openCallScreen(conversationId: string) {
  if (mounted.has(conversationId)) return callPages.backTo(conversationId);
  if (isOpening(conversationId)) return;
  opening = { conversationId, at: Date.now() };
  clearTimeout(timer);
  timer = setTimeout(changed, OPENING_MS);
  changed();
  callPages.open(conversationId);
}

/** While a call's page exists. Answers how to end that. */
export function trackCallScreen(conversationId: string): () => void {
  mounted.set(conversationId, (mounted.get(conversationId) ?? 0) + 1);
  return () => {
    const left = (mounted.get(conversationId) ?? 1) - 1;
    if (left > 0) mounted.set(conversationId, left);
    else mounted.delete(conversationId);
  };
}

/** It is in front. */
export function callScreenShown(conversationId: string) {
  if (opening?.conversationId !== conversationId) return;
  opening = null;
  clearTimeout(timer);
  changed();
}

export function useCallScreenOpening(conversationId: string): boolean {
  return useSyncExternalStore(follow, () => isOpening(conversationId));
}

function isOpening(conversationId: string): boolean {
  return opening?.conversationId === conversationId && Date.now() - opening.at < OPENING_MS;
}

function follow(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function changed() {
  for (const tell of listeners) tell();
}
