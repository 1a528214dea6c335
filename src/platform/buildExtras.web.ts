/*
 * Takes the environment from the configuration and the origin from the page's address.
 */
import Constants from "expo-constants";
import type { BuildExtras } from "./contracts";

export const buildExtras: BuildExtras = {
  appEnv: Constants.expoConfig?.extra?.appEnv ?? null,
  pushProjectId: null,
  pageOrigin: window.location.origin,
};
