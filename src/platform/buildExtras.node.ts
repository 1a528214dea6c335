/*
 * Fixed values for tests, with no build configuration read.
 */
import type { BuildExtras } from "./contracts";

export const buildExtras: BuildExtras = { appEnv: "test", pushProjectId: null, pageOrigin: null };
