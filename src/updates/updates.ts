import { create } from "zustand";
import { APP_VERSION } from "../foundation/config";
import { apiUrl, loadApiUrl } from "../foundation/serverAddress";
import { isJsonObject } from "../model/json";
import { compareVersions } from "../model/versions";
import { appState } from "../platform/appState";
import { appUpdates } from "../platform/appUpdates";

interface AppUpdatesStore {
  /** New scripts are in place and run after a restart. */
  ready: boolean;
  /** A newer version to install. */
  build: { version: string; url: string } | null;
}

export const useAppUpdates = create<AppUpdatesStore>()(() => ({ ready: false, build: null }));

const OVER_THE_AIR_EVERY_MS = 30 * 60_000;
const BUILD_EVERY_MS = 6 * 60 * 60_000;
const VERSION = /^\d+\.\d+(\.\d+)?$/;

let overTheAirCheckedAt = 0;
let buildCheckedAt = 0;

/** Looks for new versions now and when the person comes back, but not too often. Answers how to stop. */
export function watchForUpdates(): () => void {
  runDueChecks();
  return appState.onChange((phase) => {
    if (phase === "active") runDueChecks();
  });
}

export function restartIntoUpdate() {
  appUpdates.reload().catch(() => {}); // the next start takes it
}

export function buildUrl(): string {
  return `${apiUrl()}/download/android`;
}

/** The version that the service's list has for a platform, when it is newer than `current`. */
export function newerBuild(list: unknown, platform: string, current: string): string | null {
  const entry = isJsonObject(list) && Object.hasOwn(list, platform) ? list[platform] : null;
  const version = isJsonObject(entry) ? entry.version : null;
  if (typeof version !== "string" || !VERSION.test(version)) return null;
  return compareVersions(version, current) > 0 ? version : null;
}

/** The time counts before the check: one that fails must not come again at every return. */
function runDueChecks() {
  const now = Date.now();
  if (now - overTheAirCheckedAt >= OVER_THE_AIR_EVERY_MS) {
    overTheAirCheckedAt = now;
    checkOverTheAir().catch(waitForNextTime);
  }
  if (appUpdates.installsBuilds && now - buildCheckedAt >= BUILD_EVERY_MS) {
    buildCheckedAt = now;
    checkBuild().catch(waitForNextTime);
  }
}

function waitForNextTime() {}

async function checkOverTheAir() {
  if (!appUpdates.isEnabled || !(await appUpdates.isAvailable())) return;
  if (await appUpdates.download()) useAppUpdates.setState({ ready: true });
}

async function checkBuild() {
  await loadApiUrl(); // the first check comes before anybody else has asked for the account's own server
  const answer = await fetch(`${apiUrl()}/app-versions.json`, { cache: "no-store" });
  if (!answer.ok) return;
  const version = newerBuild(await answer.json(), "android", APP_VERSION);
  if (version) useAppUpdates.setState({ build: { version, url: buildUrl() } });
}
