/*
 * Turns picked files into chat messages, one for each file, and sends them in a single call. Files
 * over the size limit are sorted out first: the person is told their names and their temporary
 * copies are dropped. The rest are staged and described by fileMessage.
 */
import { t } from "../../foundation/i18n";
import type { PickedFile } from "../../media-edit/pickDocuments";
import { outgoingFile } from "../../media-pipeline/outgoingFile";
import { isTooLarge, tooLargeText } from "../../media-pipeline/sizeLimit";
import { dropTemp, type Stage, stagingFor } from "../../media-pipeline/staging";
import { oneLine } from "../../model/fileName";
import { uuidv7 } from "../../model/ids";
import { tell } from "../../ui/ask";
import type { ChatControls, ChatMessage } from "../chatControls";

/**
 * Counted from the end: a name of 300 characters loses its first 45.
 */
const LONGEST_NAME = 255;

/** Each in a message of its own, just as it is. What is too large stays here, and the person is told. */
export function sendFiles(
  controls: ChatControls,
  files: readonly PickedFile[],
  replyToId = controls.replyToId(),
) {
  const tooLarge = files.filter(({ size }) => isTooLarge(size));
  if (tooLarge.length > 0) {
    // Not awaited, so the files that do fit are sent without waiting for the notice to be
    // dismissed.
    void tell(t("Too big to send"), tooLargeText(tooLarge.map(({ name }) => oneLine(name))));
    for (const { uri } of tooLarge) dropTemp(uri);
  }
  const sent = files.filter((file) => !tooLarge.includes(file));
  if (sent.length === 0) return;
  stagingFor((stage) => {
    controls.send(
      sent.map((file) => fileMessage(file, stage)),
      replyToId,
    );
  });
}

function fileMessage({ uri, name, mime, size }: PickedFile, stage: Stage): ChatMessage {
  // The same id goes to the staging and to the outgoing file, which ties the two together.
  const placeholderId = uuidv7();
  const { attachment, upload } = outgoingFile({
    kind: "document",
    placeholderId,
    uri: stage(uri, placeholderId),
    mime,
    size,
    name: oneLine(name).slice(-LONGEST_NAME), // with its extension
  });
  return { kind: "file", content: { type: "file", attachments: [attachment] }, attachments: [upload] };
}
