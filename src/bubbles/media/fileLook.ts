/*
 * Picks an icon, a color and a short label for a file from its name and its MIME type. The table
 * of kinds is searched twice, first by extension and then by type, with one fallback when neither
 * fits. The label is worked out apart from the kind, so a file can have a telling icon and still
 * read FILE.
 */
import { t } from "../../foundation/i18n";
import { extensionOf } from "../../media-pipeline/fileNames";
import type { Color } from "../../ui/colors";
import type { IconName } from "../../ui/Icon";

interface FileKind {
  icon: IconName;
  color: Color;
  extensions?: readonly string[];
  /**
   * Tested against the type in lower case, so patterns must be lower case too. A global flag would
   * make test() remember its position between calls.
   */
  mime?: RegExp;
}

/** The first that fits counts. */
const KINDS: readonly FileKind[] = [
  { icon: "document-text", color: "#E5484D", extensions: ["pdf"], mime: /pdf$/ },
  {
    ...{ icon: "document-text", color: "#3E63DD", extensions: ["doc", "docx", "odt", "rtf", "pages"] },
    mime: /word|opendocument\.text|rtf/,
  },
  {
    ...{ icon: "grid", color: "#30A46C", extensions: ["xls", "xlsx", "ods", "csv", "numbers", "tsv"] },
    mime: /sheet|excel|csv/,
  },
  {
    ...{ icon: "easel", color: "#F76B15", extensions: ["ppt", "pptx", "odp", "key"] },
    mime: /presentation|powerpoint/,
  },
  {
    ...{ icon: "archive", color: "#AD7F58" },
    extensions: ["zip", "rar", "7z", "tar", "gz", "tgz", "bz2", "xz"],
    mime: /zip|compressed|archive|x-tar|gzip/,
  },
  { icon: "logo-android", color: "#30A46C", extensions: ["apk", "aab"], mime: /android\.package/ },
  { icon: "calendar", color: "#E5484D", extensions: ["ics", "vcs"], mime: /calendar/ },
  { icon: "person-circle", color: "#3E63DD", extensions: ["vcf"], mime: /vcard/ },
  { icon: "map", color: "#12A594", extensions: ["gpx", "kml", "kmz"] },
  { icon: "musical-notes", color: "#8E4EC6", mime: /^audio\// },
  { icon: "film", color: "#D6409F", mime: /^video\// },
  { icon: "image", color: "#12A594", mime: /^image\// },
  {
    ...{ icon: "document", color: "#687076" },
    extensions: ["txt", "md", "json", "xml", "log", "html", "js", "ts", "py"],
    mime: /^text\//,
  },
];
const ANY_OTHER: FileKind = { icon: "document", color: "#6E56CF" };

/** What tells a file apart at first sight. Names say more than types: phones call many a table plain text. */
export function fileLook(name: string, mime: string): { icon: IconName; color: Color; label: string } {
  const extension = extensionOf(name);
  // The whole table is tried by extension before any type is looked at: "song.csv" sent as
  // audio/mpeg gets the grid. In the second search order matters, since text/csv fits the sheet
  // pattern and also the general text pattern at the end.
  const { icon, color } =
    KINDS.find(({ extensions }) => extensions?.includes(extension)) ??
    KINDS.find((kind) => kind.mime?.test(mime.toLowerCase())) ??
    ANY_OTHER;
  // Five letters or more do not become a label: "pages" finds its icon but reads FILE.
  const hasShortExtension = extension.length > 0 && extension.length <= 4;
  return { icon, color, label: hasShortExtension ? extension.toUpperCase() : t("FILE") };
}
