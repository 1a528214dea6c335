/*
 * Shows the text of a voice message below its player, or a working line while the text is being
 * made. Progress comes from the shared message extras and the finished text from the message
 * itself.
 */
import { StyleSheet, Text } from "react-native";
import { t } from "../../foundation/i18n";
import { Fonts } from "../../ui/theme";
import { useMessageExtras } from "../../voice/messageExtras";
import type { BubbleLook } from "../bubbleLook";
import { Working } from "./Working";

interface VoiceTranscriptProps {
  id: string;
  transcript: string | null;
  look: BubbleLook;
}

export function VoiceTranscript({ id, transcript, look }: VoiceTranscriptProps) {
  // Asked before the transcript, so work in progress shows even where a text exists already.
  const isWorking = useMessageExtras((extras) => id in extras.transcribing);
  if (isWorking) return <Working label={t("Turning into text…")} color={look.meta} />;
  // Null and an empty text both draw nothing, so no empty line with a margin is left.
  if (!transcript) return null;
  return (
    <Text
      selectable
      accessibilityLabel={t("Voice message text: {text}", { text: transcript })}
      style={[styles.text, { color: look.text }]}
    >
      {transcript}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { fontFamily: Fonts.regular, fontSize: 14, lineHeight: 19, marginTop: 6, maxWidth: 260 },
});
