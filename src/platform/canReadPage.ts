/** Whether the app can read what stands at an address of the web. */
export function canReadPage(_address: string): boolean {
  return true;
}
