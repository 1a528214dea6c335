/** Whether there is any use in asking for links in general. */
export const readsOtherSites = true;

/** Whether the app can read what stands at an address of the web. */
export function canReadPage(_address: string): boolean {
  return true;
}
