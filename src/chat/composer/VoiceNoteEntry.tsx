/*
 * Puts the record button into the composer and sends what it records. A finished note first passes
 * the send guard, then its file is staged and goes out through the chat's controls.
 */
import { useMemo } from "react";
import { VOICE_MIME } from "../../foundation/rules/voiceValues";
import { outgoingFile } from "../../media-pipeline/outgoingFile";
import { stagingFor } from "../../media-pipeline/staging";
import { uuidv7 } from "../../model/ids";
import { RecordButton } from "../../voice/RecordButton";
import type { VoiceNote } from "../../voice/VoiceRecorder";
import { type ChatControls, useChatControls } from "../chatControls";
import { useSendGuard } from "../security/sendGuard";
import type { RecorderProps } from "./entries";

export function VoiceNoteEntry(props: RecorderProps) {
  const controls = useChatControls();
  const guard = useSendGuard();
  const send = useMemo(
    () => async (note: VoiceNote) => {
      // The answer also goes back to the record button: when it is false, nothing has been staged
      // or sent.
      const goesAhead = await guard.confirm();
      if (goesAhead) sendVoiceNote(controls, note);
      return goesAhead;
    },
    [controls, guard],
  );
  return <RecordButton {...props} onRecorded={send} />;
}

/**
 * The attachment becomes part of the content, while its upload travels beside it. An empty
 * waveform is left out of the content altogether.
 */
function sendVoiceNote(controls: ChatControls, { uri, durationMs, waveform }: VoiceNote) {
  // The same id goes to the staging and to the outgoing file, which ties the two together.
  const placeholderId = uuidv7();
  stagingFor((stage) => {
    const staged = { placeholderId, uri: stage(uri, placeholderId), mime: VOICE_MIME, durationMs };
    const { attachment, upload } = outgoingFile({ kind: "voice", ...staged });
    const content = {
      type: "audio",
      attachments: [attachment],
      ...(waveform.length > 0 && { waveform }),
    };
    controls.send({ kind: "audio", content, attachments: [upload] });
  });
}
