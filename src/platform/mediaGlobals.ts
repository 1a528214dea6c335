import { registerGlobals } from "@livekit/react-native";

let areInstalled = false;

/** What the library for calls expects of a browser. The addresses stay as the rest of the app knows them. */
export function installMediaGlobals() {
  if (areInstalled) return;
  areInstalled = true;
  const { URL, URLSearchParams } = globalThis;
  registerGlobals();
  Object.assign(globalThis, { URL, URLSearchParams });
}
