/*
 * Draws the body of a voice message: the player, a badge while the file uploads, and the
 * transcript below. A message without an attachment falls back to its plain words. The request for
 * a transcript starts here, and its result comes back through the message row.
 */
import { useMemo } from "react";
import { db } from "../../db/connection";
import { attachmentsOf } from "../../db/contentMedia";
import { waveformOf } from "../../foundation/rules/voiceValues";
import { canTranscribe, transcribeNote } from "../../voice/transcribeNote";
import { UploadBadge } from "../media/UploadBadge";
import type { MessageBodyProps } from "../messageProps";
import { WordsBody } from "../WordsBody";
import { VoiceNote } from "./VoiceNote";
import { VoiceTranscript } from "./VoiceTranscript";

/** What somebody said, and its words once the phone has found them. */
export function VoiceBody(props: MessageBodyProps) {
  const { look, message } = props;
  const { row, onLongPress } = message;
  const { id, content, status, transcript } = row.message;
  // The first attachment is the note. Kept per content, so that VoiceNote gets the same object on
  // each render and does not look for the file again.
  const note = useMemo(() => attachmentsOf(content)[0], [content]);
  const waveform = useMemo(() => waveformOf(content), [content]);
  if (!note) return <WordsBody {...props} />;
  const isUploading = status === "pending" && Boolean(note.localUri) && !note.size;
  // Once there is a transcript, the offer to make one goes away.
  const isTextOffered = !transcript && canTranscribe();
  return (
    <>
      <VoiceNote
        key={id}
        messageId={id}
        attachment={note}
        waveform={waveform}
        look={look}
        onLongPress={() => onLongPress(row)}
        onTranscribe={isTextOffered ? () => void transcribeNote(db, row.message) : undefined}
      />
      {isUploading && <UploadBadge id={note.blobId} />}
      <VoiceTranscript id={id} transcript={transcript} look={look} />
    </>
  );
}
