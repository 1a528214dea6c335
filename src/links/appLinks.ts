import { LINK_SCHEME, WEB_ORIGIN } from "../foundation/config";
import { apiUrl } from "../foundation/serverAddress";

type LinkPlace = "call" | "group";

/** Addresses that end like this exist nowhere (RFC 2606). */
const HAS_DOMAIN = !WEB_ORIGIN.endsWith(".example");

/** A link for other people. What it grants stands behind the "#": browsers keep that to themselves. */
export function appLink(place: LinkPlace, token: string): string {
  // The server has the app's pages, too, so whoever gets the link by mail can open it.
  return `${HAS_DOMAIN ? WEB_ORIGIN : apiUrl()}/${place}#${token}`;
}

/** The token of the first such link anywhere in the text. */
export function tokenInLink(place: LinkPlace, text: string): string | null {
  return patternOf(place).exec(text)?.[1] ?? null;
}

let known: { server: string; patterns: Record<LinkPlace, RegExp> } | null = null;

/** Made anew only when the server changes: chats look for links in many texts. */
function patternOf(place: LinkPlace): RegExp {
  const server = apiUrl();
  if (known?.server !== server) {
    // Each name under "localhost" is a phone of its own, with the same server behind it.
    const ours = literally(server).replace(
      /^(https?:\/\/)(?:[\w-]+\\\.)?localhost(?![\w\\-])/,
      "$1(?:[\\w-]+\\.)?localhost",
    );
    const begins = `(?:${literally(WEB_ORIGIN)}/|${ours}/|${LINK_SCHEME}://)`;
    const find = (name: LinkPlace) => new RegExp(`${begins}${name}/?#([\\w-]{22})(?![\\w-])`);
    known = { server, patterns: { call: find("call"), group: find("group") } };
  }
  return known.patterns[place];
}

function literally(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
}
