import type { MomentGroup, ShownMoment } from "../shownMoments";

/** One person's moments, with everybody's as they were when these began. */
interface Reel {
  groups: readonly MomentGroup[];
  userId: string;
  moments: readonly ShownMoment[];
  /** Of the moment on screen. */
  index: number;
}

export function openReel(groups: readonly MomentGroup[], userId: string): Reel {
  const moments = groups.find((group) => group.userId === userId)?.moments ?? [];
  const firstNew = moments.findIndex(({ viewed }) => !viewed);
  return { groups, userId, moments, index: Math.max(0, firstNew) };
}

/** Who comes after this person and has something new. */
export function nextPerson(
  { groups, userId }: Reel,
  meId: string,
  isBlocked: (userId: string) => boolean,
): string | null {
  const place = groups.findIndex((group) => group.userId === userId);
  const next = groups
    .slice(place + 1)
    .find((group) => !group.seen && group.userId !== meId && !isBlocked(group.userId));
  return next?.userId ?? null;
}

/** The person may have gone on while it was being deleted: what is on screen stays there. */
export function withoutMoment(reel: Reel, momentId: string): Reel {
  const place = reel.moments.findIndex(({ id }) => id === momentId);
  if (place < 0) return reel;
  const moments = reel.moments.filter(({ id }) => id !== momentId);
  const index = place < reel.index ? reel.index - 1 : Math.min(reel.index, moments.length - 1);
  return { ...reel, moments, index: Math.max(0, index) };
}
