import type { NavigationBar } from "./contracts";

/** Tests watch this. */
export const navigationBar: NavigationBar = { setStyle() {} };
