/** In ms. A text that a phone draws before its font is there never gets it. */
export const LONGEST_FONT_WAIT = Number.POSITIVE_INFINITY;
