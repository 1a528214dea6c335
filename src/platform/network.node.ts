import type { Network } from "./contracts";

const listeners = new Set<(isConnected: boolean) => void>();

export const network: Network = {
  onChange(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};

/** For tests: what the system tells when the network goes or is back. */
export function tellNetwork(isConnected: boolean) {
  for (const listener of listeners) listener(isConnected);
}
