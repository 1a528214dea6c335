/** A part of the page itself: all else comes later. */
export const splashScreen = { hide: () => document.getElementById("splash")?.remove() };
