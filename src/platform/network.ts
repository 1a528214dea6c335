import { addNetworkStateListener } from "expo-network";
import type { Network } from "./contracts";

export const network: Network = {
  onChange(listener) {
    const subscription = addNetworkStateListener((state) => listener(state.isConnected ?? false));
    return () => subscription.remove();
  },
};
