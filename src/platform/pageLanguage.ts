/** Phones have their screen readers speak the phone's language. */
export function setPageLanguage(_tag: string) {}
