import { previewOf } from "../db/contentMedia";
import type { Message } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import { previewText } from "../model/contentRules";

/** A message in a line, where it is only pointed at. */
export function briefText({ kind, content, deletedAt }: Pick<Message, "kind" | "content" | "deletedAt">) {
  return deletedAt === null ? previewText(kind, content, t) : t("This message was deleted");
}

/** The text that stands for a message of any kind. */
export function displayText({ kind, content, deletedAt }: Message): string {
  if (deletedAt !== null) return t("This message was deleted");
  return kind === "text" && typeof content.text === "string" ? content.text : previewText(kind, content, t);
}

/** Whether its words end in a line that leaves room at the right, and not in a code block or the page of a link. */
export function endsInWords(message: Message): boolean {
  return !previewOf(message.content) && leavesRoom(displayText(message));
}

/** What was written under a photo, a video or a file; empty without it. */
export function captionOf({ content: { caption } }: Message): string {
  return typeof caption === "string" ? caption : "";
}

/** The same for a message that is a picture or a file with words under it. */
export function endsInCaption(message: Message): boolean {
  const caption = captionOf(message);
  return caption !== "" && leavesRoom(caption);
}

function leavesRoom(text: string): boolean {
  return !text.trimEnd().endsWith("```") && !runsLeftwards(text);
}

const LEFTWARD = String.raw`\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}`;
const HAS_LEFTWARD = new RegExp(`[${LEFTWARD}]`, "u");
const STARTS_LEFTWARD = new RegExp(String.raw`^[^\p{L}]*[${LEFTWARD}]`, "u");

/** The first letter says which way a text runs: in browsers that of the whole, on phones that of each line. */
function runsLeftwards(text: string): boolean {
  if (!HAS_LEFTWARD.test(text)) return false;
  const lastLine = text.slice(text.trimEnd().lastIndexOf("\n") + 1);
  return STARTS_LEFTWARD.test(text) || STARTS_LEFTWARD.test(lastLine);
}
