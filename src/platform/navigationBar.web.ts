import type { NavigationBar } from "./contracts";

/** The browser's own bars are none of a page's business. */
export const navigationBar: NavigationBar = { setStyle() {} };
