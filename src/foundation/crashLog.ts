import type { CrashKind, CrashReport } from "../model/account";
import { LIMITS } from "../model/limits";
import { cut, scrub } from "./scrub";

export const MAX_REPORTS_PER_LAUNCH = 20;

export interface FailureParts {
  message: string;
  stack?: string;
}

interface CrashContext {
  appVersion: string;
  os: string;
  model: string | null;
  screen: string | null;
  at: Date;
}

/** Decides which reports of this run are worth keeping: a failing screen may fail a thousand times. */
export class CrashLog {
  private count = 0;
  private readonly seen = new Set<string>();

  admit(report: CrashReport): boolean {
    const print = fingerprint(report);
    if (this.seen.has(print) || this.count >= MAX_REPORTS_PER_LAUNCH) return false;
    this.seen.add(print);
    this.count += 1;
    return true;
  }
}

export function errorParts(failure: unknown): FailureParts {
  if (failure instanceof Error) {
    const cause = failure.cause instanceof Error ? `, because of ${failure.cause.message}` : "";
    return { message: `${failure.name}: ${failure.message}${cause}`, stack: failure.stack };
  }
  // A record may be a message or a user: its type alone has to do.
  if (typeof failure === "object" && failure !== null) {
    return { message: Object.prototype.toString.call(failure) };
  }
  return { message: String(failure) };
}

export function buildReport(
  kind: CrashKind,
  failure: FailureParts,
  isFatal: boolean,
  context: CrashContext,
): CrashReport {
  return {
    kind,
    fatal: isFatal,
    message: cut(scrub(failure.message), LIMITS.MAX_CRASH_MESSAGE_CHARS),
    ...(failure.stack && { stack: cut(scrub(failure.stack), LIMITS.MAX_CRASH_STACK_CHARS) }),
    ...(context.screen && { screen: context.screen }),
    appVersion: cut(context.appVersion, 40),
    os: cut(context.os, 60),
    ...(context.model && { model: cut(context.model, 80) }),
    at: context.at.toISOString(),
  };
}

/** Same kind, same words, same place in the code. */
export function fingerprint(report: CrashReport): string {
  const lines = report.stack?.split("\n").map((line) => line.trim()) ?? [];
  return `${report.kind}|${report.message}|${lines.find((line) => line.startsWith("at ")) ?? ""}`;
}

/** Sent again, such a batch would be refused again and hold up all later ones. */
export function refusedForGood(status: number): boolean {
  return status === 400 || status === 413 || status === 422;
}
