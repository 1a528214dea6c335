import type { Message } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import { previewOf } from "../media-pipeline/contentMedia";
import { previewText } from "../model/contentRules";

/** The text that stands for a message of any kind. */
export function displayText({ kind, content, deletedAt }: Message): string {
  if (deletedAt !== null) return t("This message was deleted");
  return kind === "text" && typeof content.text === "string" ? content.text : previewText(kind, content, t);
}

/** Whether a bubble with this message ends in a line of running text, behind which there may be room. */
export function endsInText(message: Message): boolean {
  if (message.deletedAt !== null) return true;
  if (message.undecryptable || previewOf(message.content)) return false;
  return !displayText(message).trimEnd().endsWith("```");
}

const MOST_LARGE_EMOJI = 3;
const LONGEST = 40;
const PICTURE = String.raw`\p{Extended_Pictographic}[\uFE0F\p{Emoji_Modifier}]*`;
const EMOJI = new RegExp(String.raw`\p{Regional_Indicator}{2}|${PICTURE}(?:\u200D${PICTURE})*`, "gu");

/** The text of a message that is nothing but a few emoji: it is drawn large. */
export function fewEmojiOf({ kind, content, deletedAt, undecryptable }: Message): string | null {
  const { text } = content;
  if (kind !== "text" || deletedAt !== null || undecryptable) return null;
  if (typeof text !== "string" || text.length > LONGEST) return null;
  let count = 0;
  const rest = text.replace(EMOJI, () => {
    count += 1;
    return "";
  });
  return count > 0 && count <= MOST_LARGE_EMOJI && rest.trim() === "" ? text.trim() : null;
}
