/** What somebody has filled in and not sent, by form. For `useKeptForm`. */
export const keptForms = new Map<string, unknown>();

/** At sign-out. */
export function forgetForms() {
  keptForms.clear();
}
