import { create } from "zustand";
import { type Clock, systemClock, type Timer } from "./clock";

interface TypingStore {
  /** By chat and person: until when it counts, unless the person types on. */
  byConversation: Record<string, Record<string, number>>;
  set(conversationId: string, userId: string, isTyping: boolean): void;
  /** Who types there at that time. */
  typingIn(conversationId: string, now?: number): string[];
}

/** Longer than the pause between two signs of somebody who types on. */
const EXPIRY_MS = 6000;

export const useTypingStore = createTypingStore(systemClock);

/** The app has one; tests have one for each phone they play. */
export function createTypingStore(clock: Clock) {
  const timers = new Map<string, Timer>();

  return create<TypingStore>()((setState, getState) => ({
    byConversation: {},
    set(conversationId, userId, isTyping) {
      const timerKey = `${conversationId} ${userId}`;
      clock.clearTimeout(timers.get(timerKey));
      timers.delete(timerKey);
      const { [userId]: _, ...others } = getState().byConversation[conversationId] ?? {};
      const typing = isTyping ? { ...others, [userId]: clock.now() + EXPIRY_MS } : others;
      setState(({ byConversation }) => ({ byConversation: { ...byConversation, [conversationId]: typing } }));
      if (!isTyping) return;
      // The last sign may get lost with the other phone's connection.
      const expire = () => getState().set(conversationId, userId, false);
      timers.set(timerKey, clock.setTimeout(expire, EXPIRY_MS));
    },
    typingIn(conversationId, now = clock.now()) {
      const typing = Object.entries(getState().byConversation[conversationId] ?? {});
      return typing.filter(([, until]) => until > now).map(([userId]) => userId);
    },
  }));
}
