/** A point in time that stays as long ago as it is when somebody sets the phone's clock back. */
export interface Moment {
  byClock: number;
  /** Nobody can set this one, but it may stand still while the phone sleeps. */
  byTicks: number;
}

export function momentNow(): Moment {
  return { byClock: Date.now(), byTicks: performance.now() };
}

/** In ms, by the phone's clock as it is set now. */
export function timeOf({ byClock, byTicks }: Moment): number {
  return Math.min(byClock, Date.now() - (performance.now() - byTicks));
}
