import type { CloseRequests } from "./contracts";

interface CloseWatcher {
  onclose: (() => void) | null;
  destroy(): void;
}

const Watcher = (globalThis as { CloseWatcher?: new () => CloseWatcher }).CloseWatcher;

export const closeRequests: CloseRequests = {
  follow(close) {
    if (!Watcher) return () => {};
    const watcher = new Watcher();
    watcher.onclose = close;
    return () => watcher.destroy();
  },
};
