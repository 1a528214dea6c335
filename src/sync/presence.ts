import { create } from "zustand";
import { keepEqual } from "../db/keepEqual";
import type { PresenceView } from "../model/views";

interface PresenceStore {
  /** Without those who hide whether they are online. */
  byUser: Record<string, PresenceView>;
  /** With `replace` nothing is known of anybody else any more. */
  apply(presence: PresenceView[], replace?: boolean): void;
  /** At sign-out. */
  reset(): void;
}

export const usePresenceStore = createPresenceStore();

/** The app has one; tests have one for each phone they play. */
export function createPresenceStore() {
  return create<PresenceStore>()((setState) => ({
    byUser: {},
    apply(presence, replace = false) {
      setState((state) => {
        const known = replace ? {} : { ...state.byUser };
        for (const view of presence) {
          if (view.hidden) delete known[view.userId];
          else known[view.userId] = view;
        }
        const byUser = keepEqual(known, state.byUser);
        return byUser === state.byUser ? state : { byUser };
      });
    },
    reset() {
      setState({ byUser: {} });
    },
  }));
}
