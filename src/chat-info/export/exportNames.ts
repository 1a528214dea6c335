import { t } from "../../foundation/i18n";
import { EXTENSIONS } from "../../media-pipeline/mediaCache";
import type { Attachment } from "../../model/content";

const EXPORT_PREFIXES: Record<string, string> = {
  image: "IMG",
  video: "VID",
  audio: "AUD",
  sticker: "STK",
  file: "DOC",
};

/** With those of files that the app itself never keeps. */
const EXPORT_EXTENSIONS: Record<string, string> = { ...EXTENSIONS, "audio/ogg": "ogg", "audio/wav": "wav" };

// With these, every file system takes the name: they allow 255 bytes, and a letter takes up to three for each unit.
const MOST_TITLE_UNITS = 60;
const MOST_NAME_UNITS = 80;

/** Of the exported file, without its ending. */
export function exportBaseName(title: string): string {
  const safe = fileSafe(title).slice(0, MOST_TITLE_UNITS).replace(CUT_AT_END, "").trim();
  return `${t("Tolvex chat")} - ${safe || t("Chat")}`;
}

/** Under which an archive has the file, whatever its sender called it. `number` makes it the only one of its name. */
export function exportFileName(
  messageKind: string,
  { name = "", mime }: Pick<Attachment, "name" | "mime">,
  number: number,
): string {
  const place = String(number).padStart(4, "0");
  const safe = fileSafe(name).slice(-MOST_NAME_UNITS).replace(CUT_AT_START, "");
  if (messageKind === "file" && safe) return `DOC-${place}-${safe}`;
  const prefix = Object.hasOwn(EXPORT_PREFIXES, messageKind) ? EXPORT_PREFIXES[messageKind] : "FILE";
  return `${prefix}-${place}.${extensionFrom(mime, safe)}`;
}

/** Without the characters that some system refuses in names, or reads as a way to another folder. */
export function fileSafe(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
  return text.replace(/[\u0000-\u001f\\/:*?"<>|]/g, "_");
}

/** Half a letter of two units. */
const CUT_AT_END = /[\ud800-\udbff]$/;
const CUT_AT_START = /^[\udc00-\udfff]/;

function extensionFrom(mime: string, name: string): string {
  const [type] = mime.split(";", 1);
  if (Object.hasOwn(EXPORT_EXTENSIONS, type)) return EXPORT_EXTENSIONS[type];
  return /\.([^.]+)$/.exec(name)?.[1] ?? "bin";
}
