import type { Room } from "livekit-client";
import { useEffect, useRef, useState } from "react";
import { appState } from "../../platform/appState";
import type { CallOutputs } from "../../platform/contracts";
import { askIfNeeded } from "../../ui/prompts";
import { type AudioRoute, followRoute, type RouteState, routeState } from "./audioRoutes";

const LOOK_AGAIN_MS = 2000;

/** The phone doesn't tell which route it uses: it is the one that was chosen last in this call. */
const chosenRoutes = new WeakMap<Room, AudioRoute>();

interface AudioRouteState extends RouteState {
  deviceName: string | null;
  select: (route: AudioRoute) => void;
}

/** Follows what is plugged in and out while a call is on the screen. */
export function useAudioRoute(outputs: CallOutputs, room: Room, isVideo: boolean): AudioRouteState {
  const [state, setState] = useState<RouteState>({ route: null, choices: [] });
  const [deviceName, setDeviceName] = useState<string | null>(null);
  const last = useRef<RouteState | null>(null);
  const hasAsked = useRef(false);

  const show = (next: RouteState) => {
    last.current = next;
    setState((now) => (isSame(now, next) ? now : next));
  };
  const select = (route: AudioRoute) => {
    chosenRoutes.set(room, route);
    show({ route, choices: last.current?.choices ?? [] });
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
      show(routeState(offered, chosenRoutes.get(room) ?? null, isVideo));
      const next = before && followRoute(before, last.current!, isVideo);
      if (next) select(next);

      const name = nameIn(outputs);
      setDeviceName(name);
      if (name && !offered.includes("bluetooth") && !hasAsked.current) {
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
  return { ...state, deviceName, select };
}

async function mayUseBluetooth({ bluetooth }: CallOutputs): Promise<boolean> {
  if (!bluetooth) return false;
  return askIfNeeded(bluetooth.read, bluetooth.request).then(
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

function isSame(one: RouteState, other: RouteState) {
  return one.route === other.route && one.choices.join() === other.choices.join();
}
