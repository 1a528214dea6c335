import type { DeviceLocation, Fix, LocationAccess } from "./locationContract";

const NEVER: LocationAccess = { granted: false, canAskAgain: false };
const TIME_LIMIT_MS = 20_000;
/** An earlier fix is good enough for a moment. */
const FRESH_MS = 10_000;

/** One watch serves all. */
const listeners = new Set<(fix: Fix) => void>();
let watchId: number | undefined;
/** Known only while the watch runs. */
let latest: Fix | null = null;

/** Positions go out only while the page is open. */
export const location: DeviceLocation = {
  worksInBackground: false,
  access,
  // A page asks by taking a position.
  async askAccess() {
    try {
      await position();
      return { granted: true, canAskAgain: true };
    } catch (error) {
      const isRefused = (error as GeolocationPositionError).code === 1;
      // It may be found later: what failed then was the search, not the permission.
      return isRefused ? access() : { granted: true, canAskAgain: true };
    }
  },
  backgroundAccess: async () => NEVER,
  askBackgroundAccess: async () => NEVER,

  // While it is watched, what came last still holds: browsers tell of changes only, also to whoever asks anew.
  current: async () => (latest ? { ...latest, at: Date.now() } : position()),
  lastKnown: async () =>
    latest ?? position({ maximumAge: Number.POSITIVE_INFINITY, timeout: 0 }).catch(() => null),
  async watch({ intervalMs = 0 }, listener) {
    let heardAt = 0;
    let waiting: ReturnType<typeof setTimeout> | undefined;
    const hear = (fix: Fix) => {
      clearTimeout(waiting);
      const pause = heardAt + intervalMs - Date.now();
      if (pause > 0) {
        // Whoever stops now is not heard of again: the last place must not be left out.
        waiting = setTimeout(hear, pause, fix);
        return;
      }
      heardAt = Date.now();
      listener(fix);
    };
    listeners.add(hear);
    watchId ??= navigator.geolocation?.watchPosition(tell, lose, { maximumAge: FRESH_MS });
    if (latest) hear({ ...latest, at: Date.now() });
    return () => {
      listeners.delete(hear);
      clearTimeout(waiting);
      if (listeners.size > 0 || watchId === undefined) return;
      navigator.geolocation.clearWatch(watchId);
      watchId = undefined;
      latest = null;
    };
  },
  addressesAt: async () => [],

  defineTask() {},
  isTaskRunning: async () => false,
  startTask: async () => {},
  stopTask: async () => {},
};

function tell(found: GeolocationPosition) {
  latest = fixOf(found);
  for (const listener of listeners) listener(latest);
}

/** It goes on by itself once there is a position again. */
function lose() {
  latest = null;
}

async function access(): Promise<LocationAccess> {
  if (!navigator.geolocation) return NEVER;
  try {
    const { state } = await navigator.permissions.query({ name: "geolocation" });
    return { granted: state === "granted", canAskAgain: state !== "denied" };
  } catch {
    return { granted: false, canAskAgain: true }; // older browsers tell only when asked
  }
}

function position(options: PositionOptions = {}): Promise<Fix> {
  return new Promise((resolve, reject) => {
    const { geolocation } = navigator;
    if (!geolocation) return reject(new Error("This browser has no location"));
    geolocation.getCurrentPosition((found) => resolve(fixOf(found)), reject, {
      ...{ timeout: TIME_LIMIT_MS, maximumAge: FRESH_MS },
      ...options,
    });
  });
}

function fixOf({ coords, timestamp }: GeolocationPosition): Fix {
  const { latitude: lat, longitude: lng, accuracy, heading, speed } = coords;
  return { lat, lng, accuracyM: accuracy, heading, speedMps: speed, at: timestamp };
}
