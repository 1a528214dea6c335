/** Of every voice message: what all phones can play. */
export const VOICE_MIME = "audio/mp4";
export const MAX_WAVEFORM_SAMPLES = 100;
/** How far the finger slides up to lock a recording, and left to cancel it, in points. */
export const LOCK_DISTANCE = 64;
export const CANCEL_DISTANCE = 110;
export const VOICE_SPEEDS = [1, 1.5, 2];

const SILENCE_DB = -50;
/** A recording that stays below this level is stored as silence instead of amplified noise. */
const SILENCE_LEVEL = 0.05;

/** The microphone's metering as a level from 0 to 1. */
export function levelFromDb(db: number | null | undefined): number {
  if (db === null || db === undefined || !Number.isFinite(db)) return 0;
  return fraction((db - SILENCE_DB) / -SILENCE_DB);
}

/** The levels of a recording as the waveform that travels in the message; its loudest entry is 1. */
export function compactWaveform(levels: number[]): number[] {
  const loudest = bucketMaxima(levels, Math.min(MAX_WAVEFORM_SAMPLES, levels.length));
  const peak = Math.max(0, ...loudest);
  if (peak < SILENCE_LEVEL) return loudest.map(() => 0);
  return loudest.map((level) => Math.round(fraction(level / peak) * 100) / 100);
}

/** The waveform of a received voice message, if it is one. */
export function waveformOf(content: { waveform?: unknown }): number[] | undefined {
  const { waveform } = content;
  if (!Array.isArray(waveform) || waveform.length === 0 || waveform.length > MAX_WAVEFORM_SAMPLES)
    return undefined;
  return waveform.every((level) => typeof level === "number" && level >= 0 && level <= 1)
    ? waveform
    : undefined;
}

/** The waveform drawn with `count` bars. */
export function barsFor(waveform: number[], count: number): number[] {
  return bucketMaxima(waveform, count);
}

export function slideIntent(dx: number, dy: number): "hold" | "lock" | "cancel" {
  const up = -dy;
  const left = -dx;
  if (up >= LOCK_DISTANCE && up >= left) return "lock";
  return left >= CANCEL_DISTANCE && left > up ? "cancel" : "hold";
}

/** How far the finger is on both ways, from 0 to 1. */
export function slideProgress(dx: number, dy: number) {
  return { lock: fraction(-dy / LOCK_DISTANCE), cancel: fraction(-dx / CANCEL_DISTANCE) };
}

/** The next speed in turn; from an unknown one back to the first. */
export function nextSpeed(speed: number): number {
  return VOICE_SPEEDS[VOICE_SPEEDS.indexOf(speed) + 1] ?? VOICE_SPEEDS[0];
}

export function speedLabel(speed: number): string {
  return `${speed}x`;
}

/** Minutes and seconds, also beyond the hour. */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}

/** Cuts the levels into `count` neighbouring groups and takes the loudest of each; few levels are repeated. */
function bucketMaxima(levels: number[], count: number): number[] {
  return Array.from({ length: count }, (_, index) => {
    const from = Math.floor((index * levels.length) / count);
    const to = Math.max(from + 1, Math.floor(((index + 1) * levels.length) / count));
    return Math.max(0, ...levels.slice(from, to));
  });
}

function fraction(value: number): number {
  return Math.min(1, Math.max(0, value));
}
