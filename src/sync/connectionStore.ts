import { create } from "zustand";
import type { EngineState } from "./dependencies";

interface ConnectionStore {
  state: EngineState;
  setState(state: EngineState): void;
}

export const useConnectionStore = create<ConnectionStore>()((set) => ({
  state: "offline",
  setState: (state) => set({ state }),
}));

interface UpdateStore {
  /** Why this version of the app no longer works with the service; null while it does. */
  required: string | null;
  require(message: string): void;
}

export const useUpdateStore = create<UpdateStore>()((set) => ({
  required: null,
  require: (message) => set({ required: message }),
}));
