import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { useStore } from "zustand";
import { t } from "../foundation/i18n";
import { formatClock } from "../foundation/rules/voiceValues";
import { Icon } from "../ui/Icon";
import { IconButton } from "../ui/IconButton";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import type { VoiceRecorder } from "./VoiceRecorder";
import { FittedBars } from "./WaveformBars";

const FADE_MS = 120;

interface RecorderProps {
  recorder: VoiceRecorder;
}

export function HoldingBar({ recorder }: RecorderProps) {
  const isByTap = useStore(recorder.state, (state) => state.isByTap);
  return (
    <>
      {isByTap && <DeleteButton recorder={recorder} />}
      <RecordingBar recorder={recorder}>{!isByTap && <SlideHints recorder={recorder} />}</RecordingBar>
    </>
  );
}

export function LockedBar({ recorder }: RecorderProps) {
  return (
    <>
      <DeleteButton recorder={recorder} />
      <RecordingBar recorder={recorder}>
        <LiveBars recorder={recorder} />
      </RecordingBar>
      <IconButton
        icon="stop"
        variant="plain"
        accessibilityLabel={t("Stop recording to listen first")}
        onPress={() => void recorder.stopForReview()}
      />
      <SendNoteButton recorder={recorder} />
    </>
  );
}

export function DeleteButton({ recorder }: RecorderProps) {
  const { danger } = useTheme();
  return (
    <IconButton
      icon="trash-outline"
      variant="plain"
      color={danger}
      accessibilityLabel={t("Delete the recording")}
      onPress={() => void recorder.discard()}
    />
  );
}

export function SendNoteButton({ recorder }: RecorderProps) {
  return (
    <IconButton
      icon="arrow-up"
      variant="accent"
      accessibilityLabel={t("Send the voice note")}
      onPress={() => void recorder.send()}
    />
  );
}

function RecordingBar({ recorder, children }: RecorderProps & { children: ReactNode }) {
  const { danger } = useTheme();
  const time = useStore(recorder.state, (state) => formatClock(state.elapsedMs / 1000));
  return (
    <Animated.View
      entering={FadeIn.duration(FADE_MS)}
      exiting={FadeOut.duration(FADE_MS)}
      accessible
      accessibilityLabel={t("Recording, {time}", { time })}
      role="img"
      style={styles.bar}
    >
      <View style={[styles.dot, { backgroundColor: danger }]} />
      <ThemedText style={styles.clock}>{time}</ThemedText>
      {children}
    </Animated.View>
  );
}

function LiveBars({ recorder }: RecorderProps) {
  const { danger } = useTheme();
  const levels = useStore(recorder.state, (state) => state.levels);
  return <FittedBars latest values={levels} progress={1} tint={danger} />;
}

function SlideHints({ recorder }: RecorderProps) {
  const theme = useTheme();
  const { cancel, lock } = useStore(recorder.state, (state) => state.slide);
  const cancelling = { opacity: 1 - 0.7 * cancel, transform: [{ translateX: -16 * cancel }] };
  return (
    <>
      <ThemedText secondary numberOfLines={1} style={[styles.hint, cancelling]}>
        {t("‹ Slide to cancel")}
      </ThemedText>
      <View style={[styles.lock, { transform: [{ translateY: -4 * lock }] }]}>
        <Icon name="chevron-up" size={12} color={theme.textTertiary} />
        <Icon name="lock-closed" size={15} color={lock > 0.8 ? theme.accent : theme.textTertiary} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  bar: { alignItems: "center", flex: 1, flexDirection: "row", gap: Spacing.two, minHeight: 44, minWidth: 0 },
  dot: { borderRadius: 5, height: 10, marginLeft: Spacing.one, width: 10 },
  clock: { fontFamily: Fonts.medium, fontSize: 15, fontVariant: ["tabular-nums"], minWidth: 38 },
  hint: { flex: 1, fontSize: 14, textAlign: "center" },
  lock: { alignItems: "center", marginHorizontal: Spacing.two },
});
