/** What this service offers. Tests change it while the service runs. */
export type Settings = {
  passkeys: boolean;
  computers: boolean;
  /** The folder with GIFs to choose from; null offers none. */
  gifs: string | null;
  /** Whatever a request asks for, no page of events or messages is longer. */
  pageSize: number;
  /** Older versions of the app are told to update. */
  minVersion: { version: string; message: string } | null;
};

export function defaultSettings(): Settings {
  return {
    passkeys: false,
    computers: true,
    gifs: null,
    pageSize: Number.MAX_SAFE_INTEGER,
    minVersion: null,
  };
}
