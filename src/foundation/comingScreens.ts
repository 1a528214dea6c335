/**
 * Screens still to be built. Their routes exist, but nothing in the app may lead there. Whoever builds one takes its
 * name out; the compiler then points at the questions below that have become needless.
 */
const COMING = [
  "(tabs)/calls",
  "broadcast/[id]",
  "broadcast/edit",
  "broadcast/index",
  "call-link",
  "call/[id]",
  "chat/[id]/map",
  "chat/[id]/media",
  "chat/[id]/plans",
  "chat/[id]/wrapped",
  "community/[id]",
  "encryption",
  "meetup/new",
  "moments/[userId]",
  "moments/close-friends",
  "moments/new",
  "notification-checkup",
  "plan/[planId]/expense",
  "plan/[planId]/index",
  "plan/edit",
  "poll/new",
  "profile/edit",
  "search",
  "starred",
  "storage",
  "user/[id]",
] as const;

export type ComingScreen = (typeof COMING)[number];

/** Ask before drawing a tab, row or button for one of them: it then appears by itself when the screen comes. */
export function isBuilt(route: ComingScreen): boolean {
  return !COMING.includes(route);
}
