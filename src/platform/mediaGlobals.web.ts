/** A browser has them. */
export function installMediaGlobals() {}
