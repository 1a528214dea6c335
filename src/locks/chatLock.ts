import { useMemo } from "react";
import { create } from "zustand";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { inOrder } from "../foundation/inOrder";
import { usePrefsStore } from "../foundation/prefs";
import { LIMITS } from "../model/limits";
import { appState } from "../platform/appState";
import { deviceLock } from "../platform/deviceLock";
import { watchAbsence } from "./absence";
import { confirmOwner } from "./confirmOwner";
import { useLockStore } from "./lockStore";
import { tellNoScreenLock } from "./tellNoScreenLock";

interface ChatLockStore {
  /** All locked chats open together, until the person leaves the app. */
  open: boolean;
  setOpen(open: boolean): void;
}

export const useChatLockStore = create<ChatLockStore>()((set) => ({
  open: false,
  setOpen: (open) => set({ open }),
}));

const inTurn = inOrder();
let isOwed = false;

/** Answers whether it was done. */
export async function setChatLocked(conversationId: string, on: boolean): Promise<boolean> {
  if (on && !(await deviceLock.isSetUp().catch(() => false))) {
    await tellNoScreenLock();
    return false;
  }
  if (!(await confirmOwner(on ? t("Lock this chat") : t("Unlock this chat")))) return false;

  const { lockedChats: before, set } = usePrefsStore.getState();
  const lockedChats = on
    ? [...new Set([...before, conversationId])]
    : before.filter((id) => id !== conversationId);
  set({ lockedChats });
  // Who has just locked the chat is still reading it.
  if (on) useChatLockStore.getState().setOpen(true);
  sendLockedChats();
  return true;
}

export async function openLockedChats(): Promise<boolean> {
  const { open, setOpen } = useChatLockStore.getState();
  if (open) return true;
  const isOwner = await confirmOwner(t("Open your locked chats"));
  if (isOwner) setOpen(true);
  return isOwner;
}

export function useChatLocked(conversationId: string): boolean {
  return usePrefsStore((prefs) => prefs.lockedChats.includes(conversationId));
}

/** The chats that lists and searches leave out for now. */
export function useHiddenChats(): ReadonlySet<string> {
  const isOpen = useChatLockStore((store) => store.open);
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  return useMemo(() => new Set(isOpen ? [] : lockedChats), [isOpen, lockedChats]);
}

/** Closes the locked chats when the person leaves the app. Answers how to stop. */
export function watchChatLock(): () => void {
  const close = () => useChatLockStore.getState().setOpen(false);
  const stopFollowing = appState.onChange((phase) => {
    if (phase === "background" && !useLockStore.getState().authenticating) close();
  });
  // Also when they left while the phone asked for its owner.
  const stopWatching = watchAbsence({ onHidden() {}, onBack: (since) => since !== null && close() });
  return () => {
    stopFollowing();
    stopWatching();
  };
}

/**
 * Notifications of locked chats come without what was written, once the service knows the list. One list after the
 * other: an older one that came late would take a lock back there.
 */
function sendLockedChats() {
  inTurn(async () => {
    const lockedChats = usePrefsStore.getState().lockedChats.slice(-LIMITS.MAX_LOCKED_CHATS);
    await api.me.updateCurrentDevice({ lockedChats });
    isOwed = false;
  }).catch(() => {
    isOwed = true;
  });
}

/** With each new connection: a list may have got lost. */
export function sendOwedLockedChats() {
  if (isOwed) sendLockedChats();
}
