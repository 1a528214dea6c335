/** On a slow line, words in the browser's own font are better than none. They change when theirs has come. */
export const LONGEST_FONT_WAIT = 500;
