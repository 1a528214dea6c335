import type { Room } from "livekit-client";
import { useSyncExternalStore } from "react";
import { videoEffects } from "../../platform/videoEffects";
import { BackgroundBlur } from "./BackgroundBlur";

/** It stays on while the call's page is left. */
const blurs = new WeakMap<Room, BackgroundBlur>();

/** Undefined on phones that can't do it. */
export function useBackgroundBlur(room: Room) {
  const blur = blurOf(room);
  const on = useSyncExternalStore(blur?.subscribe ?? neverChanges, blur?.read ?? isOff);
  return blur && { on, toggle: blur.toggle };
}

const neverChanges = () => () => {};
const isOff = () => false;

function blurOf(room: Room): BackgroundBlur | undefined {
  if (!videoEffects) return undefined;
  const blur = blurs.get(room) ?? new BackgroundBlur(room, videoEffects);
  blurs.set(room, blur);
  return blur;
}
