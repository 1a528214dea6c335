import { create } from "zustand";

interface UploadStore {
  /** From 0 to 1, by the id that stands for the file until it is uploaded. */
  progress: Record<string, number>;
  /** Null: nothing more to show. */
  set(uploadId: string, fraction: number | null): void;
}

export const useUploadStore = createUploadStore();

/** The app has one; tests have one for each phone they play. */
export function createUploadStore() {
  return create<UploadStore>()((setState) => ({
    progress: {},
    set(uploadId, fraction) {
      setState((state) => {
        const { [uploadId]: previous, ...others } = state.progress;
        // In hundredths: a file reports far more often than anybody sees a difference.
        const shown =
          fraction === null ? undefined : Math.min(1, Math.max(0, Math.round(fraction * 100) / 100));
        if (shown === previous) return state;
        return { progress: shown === undefined ? others : { ...others, [uploadId]: shown } };
      });
    },
  }));
}
