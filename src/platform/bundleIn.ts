/** The script that a page of the browser build starts with. Its name changes with its content. */
export function bundleIn(page: string): string | null {
  return /[^\s"'=]*\/index-[0-9a-f]+\.js/.exec(page)?.[0] ?? null;
}
