import { create } from "zustand";

/** Whether this device has the account's keys, or what the person must do to get them. */
type E2eeStatus = "idle" | "checking" | "offline" | "restore" | "setup" | "ready";

interface E2eeState {
  status: E2eeStatus;
  /** By chat: the members who have no keys yet. A chat is missing until its keys were asked for. */
  waiting: Record<string, string[]>;
  setStatus(status: E2eeStatus): void;
  setWaiting(conversationId: string, userIds: string[]): void;
  reset(): void;
}

export const useE2eeStore = create<E2eeState>()((set) => ({
  status: "idle",
  waiting: {},
  setStatus: (status) => set({ status }),
  setWaiting: (conversationId, userIds) =>
    set((state) => {
      const isSame = state.waiting[conversationId]?.join() === userIds.join();
      return isSame ? state : { waiting: { ...state.waiting, [conversationId]: userIds } };
    }),
  reset: () => set({ status: "idle", waiting: {} }),
}));

/** The service was asked and knows of no keys. Before that nobody knows, and nothing may leave in the clear. */
export function isAccountKeyless(): boolean {
  return useE2eeStore.getState().status === "setup";
}
