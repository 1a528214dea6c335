import { fromUtf8, utf8 } from "../../crypto/primitives";
import { isJsonObject } from "../../model/json";

/** What people in a call tell each other through its media room. Other versions of the app read it too. */
export type CallSignal = { t: "react"; emoji: string } | { t: "hand"; up: boolean };

export const SIGNAL_TOPIC = "tolvex.call";
const MAX_EMOJI_CHARS = 16;

export function writeSignal(signal: CallSignal): Uint8Array<ArrayBuffer> {
  return new Uint8Array(utf8(JSON.stringify(signal)));
}

/** Null for everything that is none. */
export function readSignal(bytes: Uint8Array): CallSignal | null {
  let message: unknown;
  try {
    message = JSON.parse(fromUtf8(bytes));
  } catch {
    return null;
  }
  if (!isJsonObject(message)) return null;
  const { t, emoji, up } = message;
  if (t === "react" && typeof emoji === "string" && emoji.length <= MAX_EMOJI_CHARS) return { t, emoji };
  return t === "hand" && typeof up === "boolean" ? { t, up } : null;
}
