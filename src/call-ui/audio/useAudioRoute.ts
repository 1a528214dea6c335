import type { Room } from "livekit-client";
import { useEffect, useRef } from "react";
import { create } from "zustand";
import { heldForPrompt } from "../../calls/small-window/pictureInPicture";
import { appState } from "../../platform/appState";
import type { CallOutputs } from "../../platform/contracts";
import { askIfNeeded } from "../../ui/prompts";
import {
  type AudioRoute,
  followRoute,
  type RouteHold,
  type RouteState,
  routeState,
  routeWhileSwitching,
} from "./audioRoutes";

const LOOK_AGAIN_MS = 2000;
const SWITCHING_MS = 3000;

/** The phone doesn't tell which route it uses: it is the one that was chosen last in this call. */
const chosenRoutes = new WeakMap<Room, AudioRoute>();

interface AudioRouteState extends RouteState {
  deviceName: string | null;
}

const NOT_WATCHED: AudioRouteState = { route: null, choices: [], deviceName: null };

/** Where the call on the screen is heard. */
export const useAudioRouteStore = create<AudioRouteState>()(() => NOT_WATCHED);

/** Follows what is plugged in and out while a call is on the screen. */
export function useAudioRoute(outputs: CallOutputs, room: Room, isVideo: boolean) {
  const state = useAudioRouteStore();
  const last = useRef<RouteState | null>(null);
  const hold = useRef<RouteHold | null>(null);
  const hasAsked = useRef(false);

  const select = (route: AudioRoute) => {
    chosenRoutes.set(room, route);
    hold.current = { route, until: Date.now() + SWITCHING_MS };
    useAudioRouteStore.setState({ route });
    outputs.select(route).catch(() => {}); // the sound stays where it was
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the functions only pass on what stands here
  useEffect(() => {
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = async () => {
      const offered = await outputs.list().catch((): string[] => []);
      if (isOver) return;
      const before = last.current;
      const now = routeState(offered, chosenRoutes.get(room) ?? null, isVideo);
      last.current = now;
      const isSwitched = now.route === hold.current?.route || Date.now() >= (hold.current?.until ?? 0);
      if (isSwitched) hold.current = null;
      const deviceName = nameIn(outputs);
      show({ ...now, route: routeWhileSwitching(now.route, hold.current, Date.now()), deviceName });
      const next = before && !hold.current && followRoute(before, now, isVideo);
      if (next) select(next);

      if (deviceName && !offered.includes("bluetooth") && !hasAsked.current) {
        hasAsked.current = true;
        // Answered after the call, the phone would stay in a call's sound.
        if ((await mayUseBluetooth(outputs)) && !isOver) {
          await outputs.restart().catch(() => {}); // then it stays as it was
        }
      }
    };
    const lookOn = async () => {
      if (appState.current() !== "background") await look();
      if (!isOver) timer = setTimeout(lookOn, LOOK_AGAIN_MS);
    };
    void lookOn();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [outputs, room, isVideo]);
  useEffect(() => () => useAudioRouteStore.setState(NOT_WATCHED), []);
  return { ...state, select };
}

/** Screens are drawn anew only when something has changed. */
function show(next: AudioRouteState) {
  const now = useAudioRouteStore.getState();
  const isSame =
    now.route === next.route &&
    now.deviceName === next.deviceName &&
    now.choices.join() === next.choices.join();
  if (!isSame) useAudioRouteStore.setState(next);
}

async function mayUseBluetooth({ bluetooth }: CallOutputs): Promise<boolean> {
  if (!bluetooth) return false;
  return heldForPrompt(() => askIfNeeded(bluetooth.read, bluetooth.request)).then(
    ({ granted }) => granted,
    () => false,
  );
}

function nameIn(outputs: CallOutputs): string | null {
  try {
    return outputs.bluetoothName();
  } catch {
    return null; // it is only a name
  }
}
