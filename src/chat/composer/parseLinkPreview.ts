// Pages come from anywhere and up to a megabyte long, and the app stands still while one is read. So every search
// here goes forward only; a pattern that starts over at each letter would take minutes on a page made for it.

/** What a page says of itself for others to show. It has a title or a description. */
export interface PagePreview {
  url: string;
  title?: string;
  description?: string;
  siteName?: string;
  imageUrl?: string;
}

const MAX_TITLE = 300;
const MAX_DESCRIPTION = 600;
const MAX_SITE_NAME = 100;

const TITLES = ["og:title", "twitter:title"];
const DESCRIPTIONS = ["og:description", "twitter:description", "description"];
const SITE_NAMES = ["og:site_name"];
const IMAGES = ["og:image:secure_url", "og:image", "og:image:url", "twitter:image", "twitter:image:src"];

export function isWebAddress(address: string): boolean {
  return /^https?:\/\//i.test(address);
}

export function parseLinkPreview(page: string, pageAddress: string): PagePreview | null {
  const meta = metaOf(page);
  const pick = (keys: string[]) => keys.map((key) => meta.get(key)).find((content) => content?.trim());

  const title = clean(pick(TITLES) ?? titleOf(page), MAX_TITLE);
  const description = clean(pick(DESCRIPTIONS), MAX_DESCRIPTION);
  if (!title && !description) return null;
  const siteName = clean(pick(SITE_NAMES), MAX_SITE_NAME);
  const imageUrl = resolveUrl(decodeEntities(pick(IMAGES) ?? ""), pageAddress);
  return {
    url: pageAddress,
    ...(title && { title }),
    ...(description && { description }),
    ...(siteName && { siteName }),
    ...(isWebAddress(imageUrl) && { imageUrl }),
  };
}

const ENTITIES = new Map(Object.entries({ amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " " }));
const LAST_CODE_POINT = 0x10ffff;

export function decodeEntities(text: string): string {
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z]+));/gi, (written, hex, decimal, name) => {
    if (name) return ENTITIES.get(name.toLowerCase()) ?? written;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code > 0 && code <= LAST_CODE_POINT ? String.fromCodePoint(code) : written;
  });
}

/** The whole address of a picture that a page names. */
export function resolveUrl(written: string, pageAddress: string): string {
  const address = written.trim();
  if (!address) return ""; // else a page without a picture would have its own folder for one
  const [, scheme, host, path] = /^(https?):\/\/([^/?#]+)([^?#]*)/i.exec(pageAddress) ?? [];
  if (!host || /^[a-z][\w+.-]*:/i.test(address)) return address;
  if (address.startsWith("//")) return `${scheme}:${address}`;
  if (address.startsWith("/")) return `${scheme}://${host}${address}`;
  const folder = path.slice(0, path.lastIndexOf("/") + 1) || "/";
  return `${scheme}://${host}${folder}${address}`;
}

/** The contents of the page's meta tags by name. The first of a name holds. */
function metaOf(page: string): Map<string, string> {
  const contents = new Map<string, string>();
  const openings = /<meta(?=[\s/>])/gi;
  while (openings.exec(page)) {
    const end = page.indexOf(">", openings.lastIndex);
    if (end < 0) break;
    const tag = attributesOf(page.slice(openings.lastIndex, end));
    const key = (tag.get("property") ?? tag.get("name") ?? tag.get("itemprop"))?.toLowerCase();
    const content = tag.get("content");
    if (key && content !== undefined && !contents.has(key)) contents.set(key, content);
    openings.lastIndex = end;
  }
  return contents;
}

/** Reads from one "=" to the next: a name without a value costs no more than its letters. */
function attributesOf(tag: string): Map<string, string> {
  const attributes = new Map<string, string>();
  let from = 0;
  for (let equals = tag.indexOf("="); equals >= 0; equals = tag.indexOf("=", from)) {
    const name = /[a-z_:][\w:.-]*$/i.exec(lastWord(tag.slice(from, equals)))?.[0];
    const value = valueAt(tag, equals + 1);
    if (name && value) attributes.set(name.toLowerCase(), value.text);
    from = value?.end ?? equals + 1;
  }
  return attributes;
}

function lastWord(text: string): string {
  const trimmed = text.trimEnd();
  let start = trimmed.length;
  while (start > 0 && /[\w:.-]/.test(trimmed[start - 1])) start--;
  return trimmed.slice(start);
}

function valueAt(tag: string, from: number): { text: string; end: number } | null {
  let start = from;
  while (/\s/.test(tag.charAt(start))) start++;
  const quote = tag.charAt(start);
  if (quote === '"' || quote === "'") {
    const end = tag.indexOf(quote, start + 1);
    return end < 0 ? null : { text: tag.slice(start + 1, end), end: end + 1 };
  }
  let end = start;
  while (end < tag.length && !/[\s"'>]/.test(tag[end])) end++;
  return end > start ? { text: tag.slice(start, end), end } : null;
}

function titleOf(page: string): string | undefined {
  const opening = /<title(?=[\s>])/i.exec(page);
  const start = opening ? page.indexOf(">", opening.index) + 1 : 0;
  if (start === 0) return undefined;
  const length = page.slice(start).search(/<\/title/i);
  return length < 0 ? undefined : page.slice(start, start + length);
}

function clean(written: string | undefined, maxLength: number): string {
  const text = decodeEntities(written ?? "")
    .replace(/\s+/g, " ")
    .trim();
  return text.length > maxLength ? `${text.slice(0, maxLength - 1)}…` : text;
}
