import type { SmallWindow } from "./smallWindowContract";

/** Pages have none for what they draw themselves. A test sets its own on the window. */
export const smallWindow = (window as { smallWindow?: SmallWindow }).smallWindow ?? null;
