/*
 * Turns messages into the plain text of an export: a heading, then an entry for each message with
 * its time, sender, words and marks. `messageLine` lets system notices and calls return early,
 * since their words need no sender, and puts the others together from `bodyOf` and `marksOf`.
 * Nothing here reads the database or files: names come in through `Readers`, and what became of
 * the attachments through `ExportedMedia`.
 */
import { callText, systemText } from "../../bubbles/notices";
import type { Message } from "../../db/messageQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { CallContent } from "../../model/content";
import { previewText } from "../../model/contentRules";
import { datePiece } from "../../ui/datePieces";
import { formatTime } from "../../ui/dates";

/** What an archive has of a message. */
export interface ExportedMedia {
  /**
   * As they are called in the archive, so that a reader can find the file that belongs to a line.
   */
  names: string[];
  /** Something of it is missing. */
  left: boolean;
}

export interface Readers {
  usersById: ReadonlyMap<string, Pick<User, "displayName">>;
  meId: string;
}

/** Above the messages. */
export function chatHeading(title: string, count: number, isOlderLeft: boolean, now = Date.now()): string {
  const lines = [
    t("Chat with {name}, from Tolvex", { name: title }),
    t("Exported {date}. Tolvex keeps chats end-to-end encrypted; this file is not, so keep it safe.", {
      date: stamp(now),
    }),
  ];
  if (isOlderLeft) lines.push(t("Only the newest {count} messages are in it.", { count }));
  return `${lines.join("\n")}\n\n`;
}

/** A message as people read it in any program. */
export function messageLine(message: Message, { usersById, meId }: Readers, media?: ExportedMedia): string {
  const { kind, content, senderId } = message;
  // A message that the server hasn't stamped has only the time of the device.
  const start = `${stamp(message.serverTs ?? message.clientTs)} - `;
  if (kind === "system") return `${start}${systemText(content, usersById, meId)}\n`;
  // Both are read with care there: any member may be missing.
  if (kind === "call") return `${start}${callText(content as unknown as CallContent, meId)}\n`;

  // A name in the map comes first, even for the user's own id; "You" is for when it has none
  // there.
  const sender = usersById.get(senderId)?.displayName ?? (senderId === meId ? t("You") : t("Someone"));
  return `${start}${sender}: ${[bodyOf(message), ...marksOf(message, media)].join(" ")}\n`;
}

function bodyOf({ kind, content, deletedAt }: Message): string {
  if (deletedAt !== null) return t("Message deleted");
  // A message of kind "text" may hold no string, such as one that can't be read yet; the preview
  // has words for that.
  return kind === "text" && typeof content.text === "string" ? content.text : previewText(kind, content, t);
}

/**
 * The order is fixed: link, file names, what is missing, edited. With two of three photos in the
 * archive, the marks are "<a.jpg, b.jpg> <not included>".
 */
function marksOf({ kind, content, editedAt, deletedAt }: Message, media?: ExportedMedia): string[] {
  if (deletedAt !== null) return [];
  const marks: string[] = [];
  const { lat, lng } = content;
  // Checked by type and not by truth, as 0 is a valid latitude and longitude.
  if (kind === "location" && typeof lat === "number" && typeof lng === "number") {
    marks.push(`${MAP}${lat},${lng}`);
  }
  if (media && media.names.length > 0) marks.push(`<${media.names.join(", ")}>`);
  if (media?.left) marks.push(`<${t("not included")}>`);
  if (editedAt !== null) marks.push(`(${t("edited")})`);
  return marks;
}

/** Shows the place that follows, in any browser. */
const MAP = "https://www.google.com/maps?q=";

function stamp(at: number): string {
  return `${datePiece("dateInFigures", at)}, ${formatTime(at)}`;
}
