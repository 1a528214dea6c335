import type { Retype } from "./contracts";

/** Phones have no key that undoes. */
export const retype: Retype = () => {};
