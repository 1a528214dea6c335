import {
  addNetworkStateListener,
  getNetworkStateAsync,
  type NetworkState,
  NetworkStateType,
} from "expo-network";
import type { MobileData } from "./contracts";

let isUsed: boolean | null = null;
const listeners = new Set<() => void>();
let isFollowing = false;

export const mobileData: MobileData = {
  isTold: true,
  isUsed: () => isUsed,
  onChange(listener) {
    listeners.add(listener);
    if (!isFollowing) follow();
    return () => listeners.delete(listener);
  },
};

/** One subscription for all: each voice message asks. */
function follow() {
  isFollowing = true;
  addNetworkStateListener(update);
  getNetworkStateAsync().then(update, () => update({}));
}

function update({ type }: NetworkState) {
  isUsed = type === NetworkStateType.CELLULAR;
  for (const listener of listeners) listener();
}
