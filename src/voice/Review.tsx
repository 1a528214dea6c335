import { useEffect, useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { t } from "../foundation/i18n";
import { formatClock } from "../foundation/rules/voiceValues";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { DeleteButton, SendNoteButton } from "./RecordingBars";
import { Sound } from "./Sound";
import { usePauseWhenHidden, useSound } from "./useSound";
import type { VoiceNote, VoiceRecorder } from "./VoiceRecorder";
import { FittedBars } from "./WaveformBars";

/** To hear what was said before it goes out. */
export function Review({ recorder }: { recorder: VoiceRecorder }) {
  const note = useStore(recorder.state, (state) => state.note);
  return (
    <>
      <DeleteButton recorder={recorder} />
      {note && <Listening key={note.uri} note={note} />}
      <SendNoteButton recorder={recorder} />
    </>
  );
}

const REPORT_MS = 100;

function Listening({ note: { uri, durationMs, waveform } }: { note: VoiceNote }) {
  const theme = useTheme();
  const source = useMemo(() => ({ uri }), [uri]);
  const [sound] = useState(() => new Sound(REPORT_MS));
  useEffect(() => () => sound.release(), [sound]);
  const { isPlaying, progress, clock, play, pause } = useSound(sound, { source, durationMs });
  usePauseWhenHidden(pause);
  return (
    <View style={[styles.panel, { backgroundColor: theme.surface, borderColor: theme.border }]}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={isPlaying ? t("Pause the recording") : t("Play the recording")}
        haptic="selection"
        hitSlop={12}
        onPress={isPlaying ? pause : play}
        scaleTo={0.9}
      >
        <Icon name={isPlaying ? "pause" : "play"} size={20} color={theme.accent} />
      </PressableScale>
      <FittedBars values={waveform} progress={progress} tint={theme.accent} />
      <ThemedText secondary style={styles.clock}>
        {formatClock(clock)}
      </ThemedText>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    alignItems: "center",
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    flex: 1,
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 44,
    minWidth: 0,
    paddingHorizontal: 12,
  },
  clock: { fontFamily: Fonts.medium, fontSize: 13, fontVariant: ["tabular-nums"] },
});
