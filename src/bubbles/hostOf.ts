/** Whose page it is, as a link's card names it. */
export function hostOf(address: string): string {
  const host = /^[^/?#]*:\/\/([^/?#]+)/.exec(address)?.[1] ?? address;
  return host.replace(/^www\./i, "");
}
