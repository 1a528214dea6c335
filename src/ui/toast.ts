import { create } from "zustand";

type ToastKind = "info" | "success" | "error";

interface ToastStore {
  /** Null when no toast is on screen. */
  message: string | null;
  kind: ToastKind;
  show(message: string, kind?: ToastKind): void;
  hide(): void;
}

const SHOWN_MS = 2200;

let hideTimer: ReturnType<typeof setTimeout> | undefined;

export const useToastStore = create<ToastStore>()((set) => ({
  message: null,
  kind: "info",
  show(message, kind = "info") {
    clearTimeout(hideTimer);
    set({ message, kind });
    hideTimer = setTimeout(() => set({ message: null }), SHOWN_MS);
  },
  hide() {
    clearTimeout(hideTimer);
    set({ message: null });
  },
}));

/** A short line near the foot of the screen; it takes the place of the one before. */
export function toast(message: string, kind?: ToastKind) {
  useToastStore.getState().show(message, kind);
}
