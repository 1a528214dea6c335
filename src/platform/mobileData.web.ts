import type { MobileData } from "./contracts";

/** Browsers don't tell. */
export const mobileData: MobileData = { isTold: false, isUsed: () => false, onChange: () => () => {} };
