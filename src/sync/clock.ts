import { nextTurn } from "../platform/nextTurn";

/**
 * Time and chance for everything in this folder. The app passes the machine's; tests run several phones on one
 * clock that only moves when they say so.
 */
export interface Clock {
  /** Milliseconds since 1970. */
  now(): number;
  setTimeout(run: () => void, delayMs: number): Timer;
  clearTimeout(timer: Timer): void;
  /** Goes on as soon as screens had their chance to draw and to take a tap. */
  nextTurn(run: () => void): void;
  /** From 0 up to, not including, 1. For spreading retries, never for keys or ids. */
  random(): number;
}

/** Whatever the clock makes of it. */
export type Timer = unknown;

export const systemClock: Clock = {
  now: () => Date.now(),
  setTimeout: (run, delayMs) => setTimeout(run, delayMs),
  clearTimeout: (timer) => clearTimeout(timer as ReturnType<typeof setTimeout>),
  nextTurn,
  random: () => Math.random(),
};

/** Runs again and again until the function it answers is called. */
export function repeat(clock: Clock, periodMs: number, run: () => void): () => void {
  let timer = clock.setTimeout(tick, periodMs);
  return () => clock.clearTimeout(timer);

  function tick() {
    timer = clock.setTimeout(tick, periodMs);
    run();
  }
}
