import type { DeviceLocation, Fix, LocationAccess } from "./locationContract";

/** For tests: where the phone is, and what its owner allows. */
export const locationPhone = {
  fix: { lat: 52.52, lng: 13.4, accuracyM: 10, heading: null, speedMps: null, at: 0 } as Fix,
  foreground: true,
  background: true,
  /** What the person says when they are asked. */
  answer: true,
  tasks: new Map<string, (fixes: Fix[]) => Promise<unknown>>(),
  running: new Set<string>(),
  watchers: new Set<(fix: Fix) => void>(),

  /** It moves: the task gets it while it runs, and so does whoever watches. */
  async move(fix: Partial<Fix> = {}) {
    this.fix = { ...this.fix, at: Date.now(), ...fix };
    for (const listener of this.watchers) listener(this.fix);
    await Promise.all([...this.running].map((name) => this.tasks.get(name)?.([this.fix])));
  },
};

const accessOf = (granted: boolean): LocationAccess => ({ granted, canAskAgain: true });

export const location: DeviceLocation = {
  worksInBackground: true,
  access: async () => accessOf(locationPhone.foreground),
  async askAccess() {
    locationPhone.foreground = locationPhone.answer;
    return accessOf(locationPhone.foreground);
  },
  backgroundAccess: async () => accessOf(locationPhone.background),
  async askBackgroundAccess() {
    locationPhone.background = locationPhone.answer;
    return accessOf(locationPhone.background);
  },
  current: async () => ({ ...locationPhone.fix, at: Date.now() }),
  lastKnown: async () => locationPhone.fix,
  async watch(_pace, listener) {
    locationPhone.watchers.add(listener);
    return () => locationPhone.watchers.delete(listener);
  },
  addressesAt: async () => [],
  defineTask: (name, run) => void locationPhone.tasks.set(name, run),
  isTaskRunning: async (name) => locationPhone.running.has(name),
  startTask: async (name) => void locationPhone.running.add(name),
  stopTask: async (name) => void locationPhone.running.delete(name),
};
