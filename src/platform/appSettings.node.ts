/*
 * There are no settings to open here, which null tells.
 */
import type { AppSettings } from "./contracts";

export const appSettings: AppSettings = { open: null };
