import { create } from "zustand";

interface LockStore {
  /** Only `unlock` ends it. */
  locked: boolean;
  /** Nothing of the app can be seen. Always true while it is locked. */
  covered: boolean;
  /** The phone asks for its owner. Of what it tells the app meanwhile, nothing counts as leaving. */
  authenticating: boolean;
  lock(): void;
  unlock(): void;
  cover(): void;
  uncover(): void;
  setAuthenticating(authenticating: boolean): void;
}

export const useLockStore = create<LockStore>()((set) => ({
  locked: false,
  covered: false,
  authenticating: false,
  lock: () => set({ locked: true, covered: true }),
  unlock: () => set({ locked: false, covered: false }),
  cover: () => set({ covered: true }),
  uncover: () => set(({ locked }) => ({ covered: locked })),
  setAuthenticating: (authenticating) => set({ authenticating }),
}));
