/**
 * What the rest of the app does for the account in use, as far as signing out and changing accounts have to stop it.
 * The shell hands it over at start: that code stands above this folder.
 */
interface RunningServices {
  /** Never fails. Answers the chats in which the service has to end the share of this device. */
  stopSharing(userId: string): string[];
  /** Puts message keys that are not in the backup yet there: this phone may hold the only copy. */
  backUpKeys(): Promise<void>;
  /** Ends as soon as the service has all that was done here. */
  delivered(): Promise<void>;
  isInCall(): boolean;
  leaveCall(): Promise<void>;
  stopLocationUpdates(): Promise<void>;
  stopEngine(): void;
  /** Again, after a change of accounts that failed. */
  startEngine(): void;
  /** Takes away those on show, and forgets the tap that may have started the app. */
  clearNotifications(): Promise<void>;
  /** Those of accounts that have left the phone. */
  cancelStrayReminders(): Promise<void>;
}

/** In a browser, the code for accounts comes after the first page. */
const NOTHING_RUNS: RunningServices = {
  stopSharing: () => [],
  backUpKeys: async () => {},
  delivered: async () => {},
  isInCall: () => false,
  leaveCall: async () => {},
  stopLocationUpdates: async () => {},
  stopEngine() {},
  startEngine() {},
  clearNotifications: async () => {},
  cancelStrayReminders: async () => {},
};

let services = NOTHING_RUNS;

export function runningServices(): RunningServices {
  return services;
}

/** What is left out does nothing. */
export function setRunningServices(given: Partial<RunningServices>) {
  services = { ...NOTHING_RUNS, ...given };
}
