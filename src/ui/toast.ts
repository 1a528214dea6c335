import { create } from "zustand";

type ToastKind = "info" | "success" | "error";

interface ToastStore {
  /** Null when no toast is on screen. */
  message: string | null;
  kind: ToastKind;
  /** What they must not cover, from the foot of the screen up. */
  below: { height: number } | null;
  show(message: string, kind?: ToastKind): void;
  hide(): void;
}

const SHOWN_MS = 2200;

let hideTimer: ReturnType<typeof setTimeout> | undefined;

export const useToastStore = create<ToastStore>()((set) => ({
  message: null,
  kind: "info",
  below: null,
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

/** Toasts stand above the buttons at the foot of a page, as long as these are there. Answers how to end it. */
export function keepToastsAbove(height: number): () => void {
  const below = { height };
  useToastStore.setState({ below });
  return () => {
    if (useToastStore.getState().below === below) useToastStore.setState({ below: null });
  };
}
