/*
 * Turns what was written into message content and hands it to the chat controls, or to the sync
 * engine when it replaces a message already sent. Both ways build the text part with the same
 * helper, which leaves mentions out when there are none. A new message may bring a link preview
 * whose image has to be uploaded, while an edit can keep only the preview its message already has.
 */
import { db } from "../../db/connection";
import { previewOf } from "../../db/contentMedia";
import { getMessage } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { outgoingFile } from "../../media-pipeline/outgoingFile";
import { LIMITS } from "../../model/limits";
import { getEngine } from "../../sync/engineInUse";
import { canStillEdit } from "../../sync/incoming/editHistory";
import { fireConfetti } from "../../ui/Confetti";
import { toast } from "../../ui/toast";
import type { ChatControls } from "../chatControls";
import type { ReadyPreview } from "./PreviewMaker";
import type { WrittenText } from "./Writing";

const BIRTHDAY_WISH =
  /\bhappy\s*(?:birth\s*day|bday|b-day)|\bfeliz\s+(?:cumple|aniversario)|\bjoyeux\s+anniversaire|🎂/iu;
/** The message is seen first. */
const CONFETTI_DELAY_MS = 450;

export function sendText(controls: ChatControls, written: WrittenText, preview: ReadyPreview | null) {
  controls.send({ kind: "text", ...withPreview(textContent(written), preview) });
  if (BIRTHDAY_WISH.test(written.text)) setTimeout(fireConfetti, CONFETTI_DELAY_MS);
}

/** False when it comes too late: the words stay where they are. */
export function saveEdit(messageId: string, written: WrittenText): boolean {
  const message = getMessage(db, messageId);
  const preview = previewOf(message?.content);
  // An edit makes no new preview. The old one stays while its exact url is still in the text, so
  // changing the link drops it.
  const staysLinked = preview !== null && written.text.includes(preview.url);
  const content = { ...textContent(written), ...(staysLinked && { preview }) };
  const engine = getEngine();
  const isSaved = engine.editMessage(messageId, content);
  // Only a closed edit window gives the toast and false. A message that is not found, or one still
  // open for edits, returns true even when the engine did not take the change.
  if (isSaved || !message || canStillEdit(message, engine.serverNow())) return true;
  const hours = LIMITS.EDIT_WINDOW_MS / 3_600_000;
  toast(t("Messages can only be edited for {hours} hours after sending", { hours }), "error");
  return false;
}

function textContent({ text, mentions }: WrittenText) {
  return { type: "text", text, ...(mentions.length > 0 && { mentions }) };
}

function withPreview(content: ReturnType<typeof textContent>, preview: ReadyPreview | null) {
  if (!preview) return { content };
  const { image, ...page } = preview;
  if (!image) return { content: { ...content, preview: page } };
  // The image is split in two: the attachment takes its place inside the preview, and the upload
  // travels beside the content.
  const { attachment, upload } = outgoingFile(image);
  return { content: { ...content, preview: { ...page, image: attachment } }, attachments: [upload] };
}
