/*
 * Decides whether a voice message is fetched now or waits behind a download button, then plays it.
 * VoiceNote does not mount FetchedNote before the sound is on the phone, may come by itself or was
 * asked for, since mounting it is what starts the work on the file. FetchedNote joins the file,
 * the player and the speed setting, and hands their state to VoiceNoteLook.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import type { StoredAttachment } from "../../db/contentMedia";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { openedUri } from "../../media-pipeline/sealedMedia";
import { liveLocalUri } from "../../media-pipeline/staging";
import { useMessageSound } from "../../voice/ChatSounds";
import { playableSeconds } from "../../voice/playableSeconds";
import { useSound } from "../../voice/useSound";
import type { BubbleLook } from "../bubbleLook";
import { useMediaFile } from "../useMediaFile";
import { useVoiceAutoDownload } from "./useVoiceAutoDownload";
import { type VoiceNoteButton, VoiceNoteLook } from "./VoiceNoteLook";

export interface VoiceNoteProps {
  messageId: string;
  attachment: StoredAttachment;
  waveform: number[] | undefined;
  look: BubbleLook;
  onLongPress: () => void;
  /** Where the phone can write down what is said. */
  onTranscribe: (() => void) | undefined;
}

/** Here alone it is decided when a voice message is fetched: before anybody asks, or with the first tap. */
export function VoiceNote(props: VoiceNoteProps) {
  const { attachment } = props;
  const [isAsked, setAsked] = useState(false);
  const isHere = useMemo(
    () => Boolean(liveLocalUri(attachment.localUri) ?? openedUri(attachment)),
    [attachment],
  );
  const comesByItself = useVoiceAutoDownload();
  // Only a tap on the download button sets isAsked, so a message that is here already or comes by
  // itself does not start to play unasked.
  if (isHere || comesByItself || isAsked) return <FetchedNote {...props} playsAtOnce={isAsked} />;
  const length = playableSeconds(attachment.durationMs);
  return (
    <VoiceNoteLook
      {...props}
      progress={0}
      clock={length}
      length={length}
      button={{ icon: "arrow-down", label: t("Download voice message"), onPress: () => setAsked(true) }}
    />
  );
}

function FetchedNote({ playsAtOnce, ...props }: VoiceNoteProps & { playsAtOnce: boolean }) {
  const { attachment } = props;
  const speed = usePrefsStore((prefs) => prefs.voiceSpeed);
  const { source, hasFailed, lookAgain } = useMediaFile({ attachment, kind: "audio" });
  const { durationMs } = attachment;
  const sound = useSound(useMessageSound(props.messageId), { source: source || null, durationMs, speed });
  const { isPlaying, play, pause } = sound;

  // Takes playsAtOnce on the first render and is a flag of its own from then on: start raises it
  // again when the file has to be fetched anew.
  const isPlayWaiting = useRef(playsAtOnce);
  // Without a dependency list this runs after each render, so it notices the source whenever it
  // arrives, and also a flag that start has raised. The flag is lowered before play, so one tap
  // starts the sound once.
  useEffect(() => {
    if (!source || !isPlayWaiting.current) return;
    isPlayWaiting.current = false;
    play();
  });

  // When lookAgain reports that the file is looked for again, playing is left to the effect above.
  // Otherwise the source in hand is played directly.
  const start = () => {
    if (lookAgain()) isPlayWaiting.current = true;
    else play();
  };

  // Playing comes first, then a source that is ready. The last two have no onPress, which disables
  // the button: a failed file shows an alert, an unopened one a spinner.
  const button = (): VoiceNoteButton => {
    if (isPlaying) return { icon: "pause", label: t("Pause"), onPress: pause };
    if (source) return { icon: "play", label: t("Play"), onPress: start };
    return hasFailed
      ? { icon: "alert-circle", label: t("Play") }
      : { icon: null, label: t("Opening voice message") };
  };
  return <VoiceNoteLook {...props} {...sound} button={button()} />;
}
