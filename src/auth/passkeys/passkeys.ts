import { msg } from "../../foundation/i18n";
import { passkeys } from "../../platform/passkeys";

type PasskeyData = Record<string, unknown>;

export function devicePasskeys(): boolean {
  try {
    return passkeys.isSupported();
  } catch {
    return false;
  }
}

/** Null when the user backed out. */
export function answerPasskeyChallenge(options: PasskeyData): Promise<PasskeyData | null> {
  return unlessBackedOut(() => passkeys.get(options));
}

/** Null when the user backed out. */
export function makePasskey(options: PasskeyData): Promise<PasskeyData | null> {
  return unlessBackedOut(() => passkeys.create(options));
}

async function unlessBackedOut(prompt: () => Promise<object | null>) {
  try {
    return (await prompt()) as PasskeyData | null;
  } catch (error) {
    // Each system names it differently, in the error's name, its code or its message.
    const { name = "", code = "", message = "" } = (error ?? {}) as Record<string, unknown>;
    if (/cancel|NotAllowed|Interrupted/i.test(`${name} ${code} ${message}`)) return null;
    // Android says no sentences.
    if (message === "NoCredentials") throw new Error(msg("No passkeys yet."));
    if (/^\w*$/.test(String(message))) throw new Error(msg("Something went wrong"));
    throw error;
  }
}
