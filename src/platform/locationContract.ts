export interface Fix {
  lat: number;
  lng: number;
  /** Metres, degrees and metres a second, where the device knows them. */
  accuracyM: number | null;
  heading: number | null;
  speedMps: number | null;
  /** When it was measured. */
  at: number;
}

export interface LocationAccess {
  granted: boolean;
  canAskAgain: boolean;
}

/** What stands at a place, as far as the device's maps know. */
export interface Address {
  name: string | null;
  street: string | null;
  streetNumber: string | null;
  city: string | null;
  district: string | null;
}

/** The system shows it for as long as positions go out without the app. */
interface BackgroundNotice {
  title: string;
  body: string;
  color: string;
}

export interface DeviceLocation {
  /** Whether positions can go out while the app is closed, so that asking for it makes sense. */
  worksInBackground: boolean;
  access(): Promise<LocationAccess>;
  askAccess(): Promise<LocationAccess>;
  backgroundAccess(): Promise<LocationAccess>;
  askBackgroundAccess(): Promise<LocationAccess>;

  current(): Promise<Fix>;
  lastKnown(): Promise<Fix | null>;
  /** Answers how to stop. */
  watch(pace: { distanceM: number; intervalMs?: number }, listener: (fix: Fix) => void): Promise<() => void>;
  addressesAt(place: { lat: number; lng: number }): Promise<Address[]>;

  /** Must be called at each start, before the system looks for the task. Gets the fixes of one wake, oldest first. */
  defineTask(name: string, run: (fixes: Fix[]) => Promise<unknown>): void;
  isTaskRunning(name: string): Promise<boolean>;
  startTask(name: string, notice: BackgroundNotice): Promise<void>;
  stopTask(name: string): Promise<void>;
}
