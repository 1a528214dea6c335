import { useEffect, useSyncExternalStore } from "react";
import { appState } from "../../platform/appState";
import { darkenAtEar } from "../../platform/earScreen";
import { useAudioRouteStore } from "../audio/useAudioRoute";

/** Nobody looks at a phone that is at the ear, and a cheek would press its buttons. */
export function useProximityLock(isWanted: boolean) {
  const isHeardAtEar = useAudioRouteStore(({ route }) => route === "earpiece");
  const isInFront = useSyncExternalStore(appState.onChange, () => appState.current() !== "background");
  const isOn = isWanted && isHeardAtEar && isInFront;
  useEffect(() => (isOn ? darkenAtEar() : undefined), [isOn]);
}
