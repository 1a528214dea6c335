/**
 * Screens still to be built. Their routes exist, but nothing in the app may lead there. Whoever builds one takes its
 * name out; the compiler then points at the questions below that have become needless.
 */
const COMING = ["encryption", "storage"] as const;

export type ComingScreen = (typeof COMING)[number];

/** Ask before drawing a tab, row or button for one of them: it then appears by itself when the screen comes. */
export function isBuilt(route: ComingScreen): boolean {
  return !COMING.includes(route);
}
