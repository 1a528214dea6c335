import type { Network } from "./contracts";

export const network: Network = {
  onConnected(listener) {
    window.addEventListener("online", listener);
    return () => window.removeEventListener("online", listener);
  },
};
