import { DatabaseError } from "../db/DatabaseError";
import type { AppDatabase } from "../db/handle";
import type { CrashKind, CrashReport } from "../model/account";
import { LIMITS } from "../model/limits";
import type { NativeCrash } from "../platform/contracts";
import { device } from "../platform/device";
import { errorHooks } from "../platform/errorHooks";
import { documents } from "../platform/files";
import { takeNativeCrashes } from "../platform/nativeCrashes";
import { ApiError, getApiToken } from "./api";
import { APP_VERSION } from "./config";
import { buildReport, CrashLog, errorParts, type FailureParts, refusedForGood } from "./crashLog";
import { api } from "./endpoints";
import { hasLoadedPrefs, loadPrefs, usePrefsStore } from "./prefs";
import { screenOf } from "./scrub";

export const MAX_PENDING_REPORTS = 50;

const FILE = "crash-reports.json";
const SEND_DELAY_MS = 10_000;

const log = new CrashLog();
let isInstalled = false;
let currentScreen: string | null = null;
let storedChoices: AppDatabase | null = null;
let sendTimer: ReturnType<typeof setTimeout> | undefined;
let sending: Promise<void> | null = null;

export function installCrashReporting() {
  if (isInstalled) return;
  isInstalled = true;
  errorHooks.onUncaughtError((error, isFatal) => {
    // These were shown already, and a new start would meet them again.
    const goesOn = error instanceof DatabaseError && error.failure !== "other";
    recordCrash("js", error, isFatal && !goesOn);
    return { goesOn };
  });
  errorHooks.onUnhandledRejection((reason) => recordCrash("rejection", reason, false));
}

/**
 * Reporting starts before the database opens, and a start in the background never loads the preferences: until
 * they are loaded, the user's choice is read from here.
 */
export function readConsentFrom(db: AppDatabase) {
  storedChoices = db;
}

/** Never fails: it is called where something else just did. */
export function recordCrash(kind: CrashKind, failure: unknown, isFatal: boolean) {
  try {
    if (hasConsent() === false) return;
    keep(kind, errorParts(failure), isFatal, currentScreen, new Date());
    // A dying app sends nothing any more: the next start does.
    if (isFatal) return;
    clearTimeout(sendTimer);
    sendTimer = setTimeout(sendCrashReports, SEND_DELAY_MS);
  } catch {
    // A failure to report a failure helps nobody.
  }
}

export function setCrashScreen(path: string) {
  currentScreen = screenOf(path);
}

/** Sends what is pending, or joins the run that is at it. Never fails. */
export function sendCrashReports(): Promise<void> {
  sending ??= sendPending()
    .catch(() => {}) // They stay in the file for the next time.
    .finally(() => {
      sending = null;
    });
  return sending;
}

export function forgetCrashReports() {
  writePending([]);
}

async function sendPending() {
  await collectNativeCrashes();
  const consent = hasConsent();
  if (consent === false) forgetCrashReports();
  if (!consent || !getApiToken()) return;

  for (;;) {
    const reports = readPending().slice(0, LIMITS.MAX_CRASH_REPORTS_PER_REQUEST);
    if (reports.length === 0) return;
    try {
      await api.crashReports.send({ reports });
    } catch (error) {
      if (!(error instanceof ApiError && refusedForGood(error.status))) throw error;
    }
    // Read anew: others may have come meanwhile.
    writePending(readPending().slice(reports.length));
  }
}

async function collectNativeCrashes() {
  const crashes = await takeNativeCrashes().catch((): NativeCrash[] => []);
  if (hasConsent() === false) return;
  for (const { kind, message, stack, at } of crashes) {
    keep(kind, { message, stack }, true, null, new Date(at));
  }
}

function keep(kind: CrashKind, failure: FailureParts, isFatal: boolean, screen: string | null, at: Date) {
  const report = buildReport(kind, failure, isFatal, {
    appVersion: APP_VERSION,
    os: `${device.platform} ${device.systemVersion}`,
    model: device.model,
    screen,
    at,
  });
  if (log.admit(report)) writePending([...readPending(), report]);
}

/** Undefined while nobody can tell: reports are then kept, but not sent. */
function hasConsent(): boolean | undefined {
  if (hasLoadedPrefs()) return usePrefsStore.getState().crashReports;
  try {
    return storedChoices ? loadPrefs(storedChoices).crashReports : undefined;
  } catch {
    return undefined;
  }
}

function readPending(): CrashReport[] {
  try {
    const stored = JSON.parse(documents.read(FILE) ?? "[]");
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function writePending(reports: CrashReport[]) {
  try {
    if (reports.length === 0) documents.delete(FILE);
    else documents.write(FILE, JSON.stringify(reports.slice(-MAX_PENDING_REPORTS)));
  } catch {
    // A full disk costs the report, not the app.
  }
}
