/** A page would only open an empty one. */
export const OPENS_GEO_LINKS = false;
