import type { MobileData } from "./contracts";

/** Browsers don't tell. */
export const mobileData: MobileData = { isUsed: () => false, onChange: () => () => {} };
