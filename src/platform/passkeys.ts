import { create, get, isSupported } from "react-native-passkeys";
import type { Passkeys } from "./contracts";

// The service makes the options and reads the credentials: between them this is the system's own format.
export const passkeys: Passkeys = {
  isSupported,
  get: (options) => get(options as unknown as Parameters<typeof get>[0]),
  create: (options) => create(options as unknown as Parameters<typeof create>[0]),
};
