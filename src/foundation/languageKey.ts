/** The `kv` row with the language choice. It outlives signing out. */
export const LANGUAGE_KEY = "language";
