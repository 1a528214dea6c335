/** What native code has hung on the script's objects. The script can't see it, and copies of an object share it. */
export const nativeSide = new WeakMap<object, unknown>();
