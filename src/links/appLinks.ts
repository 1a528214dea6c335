import { LINK_SCHEME, WEB_ORIGIN } from "../foundation/config";

type LinkPlace = "call" | "group";

/** A link for other people. What it grants stands behind the "#": browsers keep that to themselves. */
export function appLink(place: LinkPlace, token: string): string {
  return `${WEB_ORIGIN}/${place}#${token}`;
}

/** The token of the first such link anywhere in the text. */
export function tokenInLink(place: LinkPlace, text: string): string | null {
  return PATTERNS[place].exec(text)?.[1] ?? null;
}

const PATTERNS = { call: patternOf("call"), group: patternOf("group") };

function patternOf(place: LinkPlace) {
  const origin = WEB_ORIGIN.replaceAll(".", "\\.");
  return new RegExp(`(?:${origin}/|${LINK_SCHEME}://)${place}/?#([\\w-]{22})(?![\\w-])`);
}
