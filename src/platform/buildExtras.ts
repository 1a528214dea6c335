/*
 * Reads what the build's configuration carries under `extra`; whatever is absent there becomes
 * null.
 */
import Constants from "expo-constants";
import type { BuildExtras } from "./contracts";

const extra = Constants.expoConfig?.extra;

export const buildExtras: BuildExtras = {
  appEnv: extra?.appEnv ?? null,
  pushProjectId: extra?.eas?.projectId ?? null,
  pageOrigin: null,
};
