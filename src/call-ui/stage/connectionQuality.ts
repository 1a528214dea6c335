import { msg, t } from "../../foundation/i18n";

/** By the names that the media room gives them. It has no reading yet for everything else. */
const QUALITIES: Record<string, { bars: number; label: string } | undefined> = {
  excellent: { bars: 3, label: msg("Excellent connection") },
  good: { bars: 2, label: msg("Good connection") },
  poor: { bars: 1, label: msg("Poor connection") },
  lost: { bars: 0, label: msg("Connection lost") },
};

export function signalBars(quality: string): number | null {
  return QUALITIES[quality]?.bars ?? null;
}

export function qualityLabel(quality: string): string | null {
  const known = QUALITIES[quality];
  return known ? t(known.label) : null;
}

/** The network can't carry a picture now, by the name that the media room gives that. */
export function isStreamPaused(streamState: string | undefined): boolean {
  return streamState === "paused";
}

export function isPoorConnection(quality: string): boolean {
  return quality === "poor" || quality === "lost";
}
