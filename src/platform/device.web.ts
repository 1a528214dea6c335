import type { Device } from "./contracts";

/** The first that matches: Edge also calls itself Chrome, and Chrome calls itself Safari. */
const BROWSERS = [
  ["Firefox", /Firefox\/(\d+)/],
  ["Edge", /Edg\/(\d+)/],
  ["Chrome", /Chrome\/(\d+)/],
  ["Safari", /Version\/(\d+)/],
] as const;

/** The first that matches: most phones also call themselves something older. */
const SYSTEMS = [
  ["iPhone", /iPhone/],
  ["iPad", /iPad/],
  ["Android", /Android/],
  ["ChromeOS", /CrOS/],
  ["Windows", /Windows/],
  ["Mac", /Macintosh/],
  ["Linux", /Linux/],
] as const;

const browser = browserOf(navigator.userAgent);
const system = SYSTEMS.find(([, pattern]) => pattern.test(navigator.userAgent))?.[0];

export const device: Device = {
  platform: "web",
  systemVersion: browser.version,
  // People tell their computers apart by it.
  model: system ? `${browser.name} (${system})` : browser.name,
  name: null,
  locales: () => navigator.languages.map((tag) => ({ language: tag.split("-")[0].toLowerCase(), tag })),
};

function browserOf(userAgent: string) {
  for (const [name, pattern] of BROWSERS) {
    const version = pattern.exec(userAgent)?.[1];
    if (version) return { name, version };
  }
  return { name: "Browser", version: "unknown" };
}
