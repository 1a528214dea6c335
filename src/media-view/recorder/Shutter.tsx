import { useRef } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { useTheme } from "../../ui/theme";
import { WHITE } from "../ViewerHeader";

interface ShutterProps {
  isRecording: boolean;
  disabled: boolean;
  onStart: () => void;
  onStop: () => void;
}

const SIZE = 76;
const HOLD_MS = 400;
/** In points: a thumb that holds on for a minute strays. */
const STRAYING = 1000;

/** One tap starts and another one stops, or it records for as long as it is held. */
export function Shutter({ isRecording, disabled, onStart, onStop }: ShutterProps) {
  const { danger } = useTheme("dark");
  const isHeld = useRef(false);
  const hold = () => {
    if (isRecording) return onStop();
    isHeld.current = true;
    onStart();
  };
  const release = () => {
    if (isHeld.current) onStop();
    isHeld.current = false;
  };
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={isRecording ? t("Stop recording") : t("Record a video message")}
      accessibilityState={{ disabled }}
      disabled={disabled}
      delayLongPress={HOLD_MS}
      pressRetentionOffset={STRAYING}
      onPress={isRecording ? onStop : onStart}
      onLongPress={hold}
      onPressOut={release}
      style={[styles.ring, disabled && styles.disabled]}
    >
      <View style={[styles.mark, { backgroundColor: danger }, isRecording && styles.stopMark]} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  ring: {
    alignItems: "center",
    borderColor: WHITE,
    borderRadius: SIZE / 2,
    borderWidth: 4,
    height: SIZE,
    justifyContent: "center",
    width: SIZE,
  },
  disabled: { opacity: 0.5 },
  mark: { borderRadius: 28, height: 56, width: 56 },
  stopMark: { borderRadius: 6, height: 28, width: 28 },
});
