const ID = /[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}/gi;
const SECRET_PARAMETER = /([?&#](?:token|access_token|key|sig|signature|code)=)[^&#\s"']+/gi;
const EMAIL = /[a-z0-9_.+-]+@[a-z0-9_-]+\.[a-z0-9_.-]+/gi;
/** Tokens, keys and sealed texts are all 40 characters and longer. */
const LONG_DATA = /[A-Za-z0-9+_-]{40,}={0,2}/g;

/** Masks what tells people apart, or opens something. */
export function scrub(text: string): string {
  return text
    .replace(ID, "[id]")
    .replace(SECRET_PARAMETER, "$1[secret]")
    .replace(EMAIL, "[email]")
    .replace(LONG_DATA, "[data]");
}

/** Without what follows "?" and "#": links carry their secrets there. */
export function screenOf(path: string): string | null {
  const screen = scrub(path.split(/[?#]/, 1)[0]);
  return screen ? cut(screen, 200) : null;
}

export function cut(text: string, limit: number): string {
  return text.length > limit ? `${text.slice(0, limit - 1)}…` : text;
}
