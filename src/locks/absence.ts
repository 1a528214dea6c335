import { appState } from "../platform/appState";
import type { AppPhase } from "../platform/contracts";
import { lastOwnerAnswer } from "./confirmOwner";
import { useLockStore } from "./lockStore";
import { type Moment, momentNow, timeOf } from "./moment";

/** Some phones ask for their owner on a page of their own. The app is back as soon as that was answered. */
const WAY_BACK_MS = 1000;
/** Slow phones take longer. Only their owner has so long: who leaves during a question may hand the phone on. */
const OWNERS_WAY_BACK_MS = 5000;
const LONGEST_ANSWER_MS = 60_000;

interface AbsenceEvents {
  /** Nothing of the app is to be seen any more. */
  onHidden(phase: "inactive" | "background"): void;
  /** `since` is when the person left, or null when they were not away. */
  onBack(since: number | null): void;
}

/**
 * Tells when the person leaves the app and comes back. While the phone asks for its owner, nobody can say whether its
 * question or the person has sent the app away: what happened meanwhile counts once that is over.
 */
export function watchAbsence({ onHidden, onBack }: AbsenceEvents): () => void {
  let phase: AppPhase = "active";
  let left: (Moment & { wasAsked: boolean }) | null = null;

  const tell = () => {
    if (phase !== "active") return onHidden(phase);
    const leftAt = left && timeOf(left);
    const since = leftAt && left?.wasAsked ? absentSince(leftAt, Date.now()) : leftAt;
    left = null;
    onBack(since);
  };

  const stopFollowing = appState.onChange((next) => {
    phase = next;
    const isAsked = useLockStore.getState().authenticating;
    if (phase === "background") left ??= { ...momentNow(), wasAsked: isAsked };
    if (!isAsked) tell();
  });
  const stopWatching = useLockStore.subscribe(({ authenticating }, before) => {
    if (before.authenticating && !authenticating) tell();
  });
  return () => {
    stopFollowing();
    stopWatching();
  };
}

/** Of somebody who left while the phone asked. Null when only its question had sent the app away. */
function absentSince(leftAt: number, now: number): number | null {
  const answer = lastOwnerAnswer();
  const answeredAt = timeOf(answer);
  const since = answer.isOwner ? answeredAt : leftAt;
  const wayBackMs = answer.isOwner ? OWNERS_WAY_BACK_MS : WAY_BACK_MS;
  return now - answeredAt < wayBackMs && now - since < LONGEST_ANSWER_MS ? null : since;
}
