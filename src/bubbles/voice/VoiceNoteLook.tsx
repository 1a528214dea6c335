/*
 * Lays out a voice message: a round button, the waveform in its seekable Position, and a line with
 * the clock, the offer of a transcript and the speed. It holds no playback state, so the same look
 * serves a message that is not yet fetched and one that plays. What the button does is decided by
 * the caller, while the speed is read from and written to the preferences right here. Both small
 * buttons on the line share Chip.
 */
import { type ReactNode, useMemo } from "react";
import { type GestureResponderEvent, StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { barsFor, formatClock, nextSpeed, speedLabel } from "../../foundation/rules/voiceValues";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Spinner } from "../../ui/Spinner";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { useMessageExtras } from "../../voice/messageExtras";
import { WaveformBars } from "../../voice/WaveformBars";
import { waveformFor } from "../../voice/waveformFor";
import type { BubbleLook } from "../bubbleLook";
import { isByMouse } from "../MessageSurface";
import { LONG_PRESS_MS } from "../rowRules";
import { Position } from "./Position";
import type { VoiceNoteProps } from "./VoiceNote";

export interface VoiceNoteButton {
  /** Null while it is being opened. */
  icon: IconName | null;
  /**
   * Read out by screen readers, as the button itself shows just an icon or a spinner.
   */
  label: string;
  /** Absent while nothing can be done. */
  onPress?: () => void;
}

interface VoiceNoteLookProps extends VoiceNoteProps {
  button: VoiceNoteButton;
  /**
   * Goes to the waveform as it is; a message not yet fetched passes 0.
   */
  progress: number;
  /** In seconds. */
  clock: number;
  /**
   * In seconds as well. Position turns a tapped place into a time with it.
   */
  length: number;
  /** Absent, like the next, until there is something to play. */
  time?: number;
  seek?: (seconds: number) => void;
}

/**
 * The waveform is brought to this count whether it came with the message or not, so notes of
 * different lengths have equally many bars.
 */
const BARS = 28;

export function VoiceNoteLook({
  messageId,
  attachment,
  waveform,
  look,
  onLongPress,
  onTranscribe,
  ...state
}: VoiceNoteLookProps) {
  // The rest of state goes on to Position in one piece, which takes time, length and seek from it.
  const { button, progress, clock } = state;
  const { blobId } = attachment;
  // A message without a waveform gets bars made from its blobId. Memoized because playback renders
  // this again and again while the bars stay the same.
  const values = useMemo(
    () => (waveform ? barsFor(waveform, BARS) : waveformFor(blobId, BARS)),
    [waveform, blobId],
  );
  // Yields a boolean, so work on another message does not render this one again. While it is true
  // the chip is hidden, which keeps a second request from being started here.
  const isTranscribing = useMessageExtras((extras) => messageId in extras.transcribing);
  // Shared by the button and Position: each of them takes the touch for itself, so each has to
  // pass a long press on to the row.
  const holding = {
    delayLongPress: LONG_PRESS_MS,
    // A long press made with the mouse is left out, so holding the mouse button down does not call
    // the row's handler.
    onLongPress(event: GestureResponderEvent) {
      if (!isByMouse(event)) onLongPress();
    },
  };
  return (
    <View style={styles.note}>
      <PressableScale
        {...ROW_FOCUS}
        {...holding}
        accessibilityRole="button"
        accessibilityLabel={button.label}
        accessibilityState={{ disabled: !button.onPress }}
        disabled={!button.onPress}
        haptic="selection"
        hitSlop={8}
        onPress={button.onPress}
        scaleTo={0.9}
        style={[styles.button, { backgroundColor: look.card }]}
      >
        {button.icon ? (
          <Icon
            name={button.icon}
            size={18}
            color={look.text}
            style={button.icon === "play" && styles.play}
          />
        ) : (
          <Spinner size="small" color={look.text} />
        )}
      </PressableScale>
      <View style={styles.sound}>
        <Position {...state} {...holding}>
          <WaveformBars values={values} progress={progress} tint={look.text} gap={3} />
        </Position>
        <View style={styles.line}>
          <Text style={[styles.clock, { color: look.text }]}>{formatClock(clock)}</Text>
          {onTranscribe && !isTranscribing && (
            <Chip
              look={look}
              label={t("Turn into text")}
              hint={t("Shows the words of this voice message, recognized on your phone")}
              onPress={onTranscribe}
            >
              <Icon name="text" size={13} color={look.text} />
            </Chip>
          )}
          <SpeedButton look={look} />
        </View>
      </View>
    </View>
  );
}

/**
 * The speed is one preference for voice messages in general. FetchedNote reads the same value, so
 * a tap here reaches the sound without a callback between them.
 */
function SpeedButton({ look }: { look: BubbleLook }) {
  const speed = usePrefsStore((prefs) => prefs.voiceSpeed);
  const value = speedLabel(speed);
  return (
    <Chip
      look={look}
      label={t("Playback speed {value}", { value })}
      hint={t("Changes how fast voice messages play")}
      onPress={() => usePrefsStore.getState().set({ voiceSpeed: nextSpeed(speed) })}
    >
      <Text style={[styles.speed, { color: look.text }]}>{value}</Text>
    </Chip>
  );
}

interface ChipProps {
  look: BubbleLook;
  label: string;
  hint: string;
  onPress: () => void;
  children: ReactNode;
}

/**
 * The look of a small button on the clock line. The label and hint are for screen readers; what is
 * seen comes in as children.
 */
function Chip({ look, label, hint, onPress, children }: ChipProps) {
  return (
    <PressableScale
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={hint}
      haptic="selection"
      hitSlop={CHIP_MARGIN}
      onPress={onPress}
      style={[styles.chip, { backgroundColor: look.card }]}
    >
      {children}
    </PressableScale>
  );
}

/**
 * Added to the smallest chip of 34 by 20, this makes a touch area of 44 by 44: 5 + 34 + 5 across
 * and 10 + 20 + 14 down. Whoever changes minWidth or minHeight below should change it too.
 */
const CHIP_MARGIN = { bottom: 14, left: 5, right: 5, top: 10 };

const styles = StyleSheet.create({
  note: { alignItems: "flex-start", flexDirection: "row", gap: 12, minWidth: 220, paddingTop: 2 },
  button: { alignItems: "center", borderRadius: 19, height: 38, justifyContent: "center", width: 38 },
  play: { marginLeft: 2 },
  sound: { flex: 1, gap: Spacing.one },
  line: { alignItems: "center", flexDirection: "row", gap: 6 },
  clock: {
    flex: 1,
    fontFamily: Fonts.medium,
    fontSize: 12,
    fontVariant: ["tabular-nums"],
    lineHeight: 18,
  },
  chip: {
    alignItems: "center",
    borderRadius: Radius.pill,
    justifyContent: "center",
    minHeight: 20,
    minWidth: 34,
    paddingHorizontal: 7,
  },
  speed: { fontFamily: Fonts.semibold, fontSize: 11, fontVariant: ["tabular-nums"], lineHeight: 16 },
});
