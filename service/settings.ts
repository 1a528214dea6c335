import { randomBytes } from "node:crypto";

/** What this service offers. Tests change it while the service runs. */
export type Settings = {
  passkeys: boolean;
  computers: boolean;
  /** The folder with GIFs to choose from; null offers none. */
  gifs: string | null;
  room: RoomSettings;
  /** Whatever a request asks for, no page of events or messages is longer. */
  pageSize: number;
  /** Older versions of the app are told to update. */
  minVersion: { version: string; message: string } | null;
};

/** Where the media of calls meet. */
export type RoomSettings = {
  /** Of a LiveKit server; null for the room that this service brings itself. */
  url: string | null;
  key: string;
  secret: string;
};

export function defaultSettings(): Settings {
  return {
    passkeys: false,
    computers: true,
    gifs: null,
    room: { url: null, key: "tolvex", secret: randomBytes(32).toString("hex") },
    pageSize: Number.MAX_SAFE_INTEGER,
    minVersion: null,
  };
}
