/*
 * Offers no other icons in browsers: `change` does nothing, `current` is null.
 */
import type { AppIcon } from "./contracts";

export const appIcon: AppIcon = { isOffered: false, current: () => null, change: async () => {} };
