import type { Device } from "./contracts";

/** The first that matches: Edge also calls itself Chrome, and Chrome calls itself Safari. */
const BROWSERS = [
  ["Firefox", /Firefox\/(\d+)/],
  ["Edge", /Edg\/(\d+)/],
  ["Chrome", /Chrome\/(\d+)/],
  ["Safari", /Version\/(\d+)/],
] as const;

const browser = browserOf(navigator.userAgent);

export const device: Device = {
  platform: "web",
  systemVersion: browser.version,
  model: browser.name,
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
