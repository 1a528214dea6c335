/** In the browser every tap counts, and the list would write the phone's setting into the page. */
export const KEPT_TAPS = {};
