import { utf8ByteLength } from "../model/contentRules";

const TYPES: Record<string, string> = {
  pdf: "application/pdf",
  doc: "application/msword",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  xls: "application/vnd.ms-excel",
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  ppt: "application/vnd.ms-powerpoint",
  pptx: "application/vnd.openxmlformats-officedocument.presentationml.presentation",
  csv: "text/csv",
  txt: "text/plain",
  zip: "application/zip",
  json: "application/json",
  ics: "text/calendar",
  vcf: "text/vcard",
  gpx: "application/gpx+xml",
  heic: "image/heic",
  heif: "image/heif",
  apk: "application/vnd.android.package-archive",
};

/** Without the point, in small letters; empty where the name has none. */
export function extensionOf(name: string): string {
  const point = name.lastIndexOf(".");
  return point > 0 ? name.slice(point + 1).toLowerCase() : "";
}

export function mimeFromName(name: string): string {
  const extension = extensionOf(name);
  return Object.hasOwn(TYPES, extension) ? TYPES[extension] : "application/octet-stream";
}

const MAX_LENGTH = 120;
/** File systems take 255, and a file that is being written has a longer name. */
const MAX_BYTES = 240;

/** A name that any file system takes, and that stays in its folder. */
export function safeFileName(name: string): string {
  const safe = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
    .replace(/[\u0000-\u001f\u007f/\\:*?"<>|]/g, "_")
    .replace(/^\.+/, "")
    .trim();
  if (safe === "") return "file";
  if (fits(safe)) return safe;
  const extension = extensionOf(safe);
  const ending = extension && fits(`_.${extension}`) ? `.${extension}` : "";
  // A letter may be two units long, of which the cut can leave one.
  const letters = Array.from(safe.slice(0, MAX_LENGTH - ending.length).replace(/[\ud800-\udbff]$/, ""));
  while (!fits(letters.join("") + ending)) letters.pop();
  return letters.join("") + ending;
}

function fits(name: string): boolean {
  return name.length <= MAX_LENGTH && utf8ByteLength(name) <= MAX_BYTES;
}

/** "5.5 MB". */
export function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  let value = bytes / 1024;
  let unit = 0;
  while (value >= 1024 && unit < UNITS.length - 1) {
    value /= 1024;
    unit += 1;
  }
  const decimals = unit === 0 || value >= 10 ? 0 : 1;
  const shown = Math.round(value * 10 ** decimals) / 10 ** decimals;
  return `${shown.toFixed(decimals)} ${UNITS[unit]}`;
}

const UNITS = ["KB", "MB", "GB"];
