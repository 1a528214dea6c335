/*
 * Fires confetti 450 ms after a chat opens on its birthday, once per chat until the app restarts,
 * because the celebrated ids live in a set outside the hook.
 */
import { useEffect } from "react";
import { isBirthday } from "../chats/birthdays";
import { fireConfetti } from "../ui/Confetti";

const DELAY_MS = 450;

/** Chats whose birthday was celebrated since the app started. */
const celebrated = new Set<string>();

export function useBirthdayConfetti(conversationId: string, birthday: string | null | undefined) {
  useEffect(() => {
    if (!isBirthday(birthday) || celebrated.has(conversationId)) return;
    celebrated.add(conversationId);
    const timer = setTimeout(fireConfetti, DELAY_MS);
    return () => clearTimeout(timer);
  }, [conversationId, birthday]);
}
