/** For lists below a text field: while the keyboard is up, a tap on a row counts and does not only close it. */
export const KEPT_TAPS = { keyboardShouldPersistTaps: "handled" } as const;
