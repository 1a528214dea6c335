/*
 * Offers no small window, so callers have to handle null.
 */
import type { SmallWindow } from "./smallWindowContract";

export const smallWindow: SmallWindow | null = null;
