/*
 * Shows a muted microphone and the signal bars of one participant in a row, which a screen reader
 * takes as a single image with one label.
 */
import type { Participant } from "livekit-client";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { useCallTheme } from "../callScheme";
import { qualityLabel } from "./connectionQuality";
import { useConnectionQuality, useIsMicrophoneOff } from "./personFacts";
import { SignalBars } from "./SignalBars";

/** Beside the title of a call with one other person, who has no tile that could say it. */
export function PersonStatus({ participant }: { participant: Participant }) {
  const theme = useCallTheme();
  const isMuted = useIsMicrophoneOff(participant);
  const quality = useConnectionQuality(participant);
  // False and null drop out before the join. Muted on a poor connection gives "Microphone off,
  // Poor connection" in English; an unmuted person without a reading gives an empty string, and
  // then nothing is drawn.
  const label = [isMuted && t("Microphone off"), qualityLabel(quality)].filter(Boolean).join(", ");
  if (!label) return null;
  return (
    <View accessible role="img" aria-label={label} style={styles.row}>
      {isMuted && <Icon name="mic-off" size={14} color={theme.danger} />}
      <SignalBars quality={quality} />
    </View>
  );
}

const styles = StyleSheet.create({ row: { alignItems: "center", flexDirection: "row", gap: 6 } });
