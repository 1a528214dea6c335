import { addNetworkStateListener } from "expo-network";
import type { Network } from "./contracts";

export const network: Network = {
  onConnected(listener) {
    const subscription = addNetworkStateListener((state) => {
      if (state.isConnected) listener();
    });
    return () => subscription.remove();
  },
};
