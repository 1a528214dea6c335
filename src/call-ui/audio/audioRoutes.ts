import { msg, t } from "../../foundation/i18n";
import type { IconName } from "../../ui/Icon";

/** In the order in which they are offered. */
const AUDIO_ROUTES = ["earpiece", "speaker", "headset", "bluetooth"] as const;
export type AudioRoute = (typeof AUDIO_ROUTES)[number];

/** What somebody plugs in or switches on is meant to be heard. */
const DEVICES = ["bluetooth", "headset"] as const;

/** As `callAudio` asks of the phone: what it uses until somebody chooses. */
const PREFERRED: Record<"video" | "voice", readonly AudioRoute[]> = {
  video: ["bluetooth", "headset", "speaker", "earpiece"],
  voice: ["bluetooth", "headset", "earpiece", "speaker"],
};

const ROUTE_LOOKS: Record<AudioRoute, { icon: IconName; label: string; button: string }> = {
  earpiece: { icon: "phone-portrait", label: msg("Phone"), button: msg("Phone") },
  speaker: { icon: "volume-high", label: msg("Speaker"), button: msg("Speaker") },
  headset: { icon: "headset", label: msg("Headphones"), button: msg("Headset") },
  bluetooth: { icon: "bluetooth", label: msg("Bluetooth"), button: msg("Bluetooth") },
};

/** As the list has it: with the name of the device, where the phone tells it. */
export function routeLabel(route: AudioRoute, deviceName: string | null): string {
  return (route === "bluetooth" && deviceName) || t(ROUTE_LOOKS[route].label);
}

export function routeIcon(route: AudioRoute): IconName {
  return ROUTE_LOOKS[route].icon;
}

export interface RouteState {
  route: AudioRoute | null;
  choices: readonly AudioRoute[];
}

/** From the outputs that the phone offers now and the last choice. */
export function routeState(
  outputs: readonly string[],
  chosen: AudioRoute | null,
  isVideo: boolean,
): RouteState {
  const hasHeadset = outputs.includes("headset"); // it takes the place of the earpiece
  const choices = AUDIO_ROUTES.filter(
    (route) => outputs.includes(route) && !(route === "earpiece" && hasHeadset),
  );
  return { route: chosen && choices.includes(chosen) ? chosen : defaultRoute(choices, isVideo), choices };
}

export function defaultRoute(choices: readonly AudioRoute[], isVideo: boolean): AudioRoute {
  const preferred = PREFERRED[isVideo ? "video" : "voice"];
  return preferred.find((route) => choices.includes(route)) ?? (isVideo ? "speaker" : "earpiece");
}

/** A route that was just chosen. */
export interface RouteHold {
  route: AudioRoute;
  /** In ms. */
  until: number;
}

/** The phone takes a moment to switch, in which it may not even offer what was chosen. */
export function routeWhileSwitching<Route>(
  route: Route,
  hold: RouteHold | null,
  now: number,
): Route | AudioRoute {
  return hold && now < hold.until ? hold.route : route;
}

/** Where to switch to by itself, after a device has come or gone. */
export function followRoute(before: RouteState, now: RouteState, isVideo: boolean): AudioRoute | null {
  const { choices, route } = now;
  const added = DEVICES.find((device) => choices.includes(device) && !before.choices.includes(device));
  const isLost = DEVICES.some((device) => device === before.route && !choices.includes(device));
  if (!added && !isLost) return null;
  const rest = isVideo || !choices.includes("earpiece") ? "speaker" : "earpiece";
  const target = added ?? DEVICES.find((device) => choices.includes(device)) ?? rest;
  return target === route ? null : target;
}

/** With nothing but the phone itself, one button turns the loudspeaker on and off. */
export function isSpeakerToggle({ choices }: RouteState): boolean {
  const isOnlySpeaker = choices.length === 1 && choices[0] === "speaker";
  return !isOnlySpeaker && choices.every((route) => route === "earpiece" || route === "speaker");
}

export function routeButton(
  state: RouteState,
  isVideo: boolean,
): { icon: IconName; label: string; active: boolean } {
  const route = state.route ?? defaultRoute(state.choices, isVideo);
  if (isSpeakerToggle(state)) {
    const active = route === "speaker";
    return { icon: active ? "volume-high" : "volume-medium", label: t("Speaker"), active };
  }
  const { icon, button } = ROUTE_LOOKS[route];
  return { icon, label: t(button), active: route !== "earpiece" };
}
