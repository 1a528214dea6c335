/*
 * Fixed answers, the same on every machine: an Android phone without a name.
 */
import type { Device } from "./contracts";

export const device: Device = {
  platform: "android",
  systemVersion: "15",
  model: "Test phone",
  name: null,
  locales: () => [{ language: "en", tag: "en-US" }],
};
