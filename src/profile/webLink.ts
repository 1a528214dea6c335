interface WebLink {
  host: string;
  /** With its first slash; empty for the front page. */
  path: string;
}

/**
 * What stands before an "@" is no host, though it may look like one. By hand, since the phone's own `URL` takes any text
 * for an address.
 */
const WEB_LINK = /^https?:\/\/(?:[^/?#\\\s]*@)?([^/?#\\\s:@]+)(?::\d{1,5})?([/\\][^?#\s]*)?(?:[?#]\S*)?$/i;

/** Null for everything that is no web address. */
export function webLinkFrom(link: string): WebLink | null {
  const [, host, path = ""] = WEB_LINK.exec(link) ?? [];
  return host ? { host: host.toLowerCase(), path } : null;
}

/** "ana.example/photos": what a link is called on a profile. */
export function linkLabel(link: string): string {
  const { host, path } = webLinkFrom(link) ?? {};
  return host ? host.replace(/^www\./, "") + path?.replace(/[/\\]+$/, "") : link;
}
