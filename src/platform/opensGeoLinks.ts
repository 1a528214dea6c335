/** Whether a "geo:" link may lead to an app that shows the place. */
export const OPENS_GEO_LINKS = true;
