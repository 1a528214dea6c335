export const readsOtherSites = false;

/** Browsers keep other sites' pages from this one, but ask for them first: the site would learn of the link for nothing. */
export function canReadPage(address: string): boolean {
  return address.startsWith(`${window.location.origin}/`);
}
