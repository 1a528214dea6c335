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
    if (backedOut(error)) return null;
    throw error;
  }
}

/** Each system names it differently, in the error's name, its code or its message. */
function backedOut(error: unknown): boolean {
  const { name = "", code = "", message = "" } = (error ?? {}) as Record<string, unknown>;
  return /cancel|NotAllowed|Interrupted/i.test(`${name} ${code} ${message}`);
}
