/*
 * Shows a video message as a circle: first a still with its length, and after a tap a player on
 * top of it. `RoundVideo` holds only the number of the attempt, where 0 means the still and any
 * other number mounts a `RoundPlayer`. That one gets the file, plays it and moves the ring along
 * the edge. Its end, or an error, sets the number back to 0, which takes the player away and
 * leaves the still.
 */
import { useIsFocused } from "expo-router/react-navigation";
import { useState } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import Svg, { Circle } from "react-native-svg";
import type { StoredAttachment } from "../../db/contentMedia";
import { t } from "../../foundation/i18n";
import { formatClock } from "../../foundation/rules/voiceValues";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { Video } from "../../platform/Video";
import { PlayBadge } from "../../ui/PlayBadge";
import { Spinner } from "../../ui/Spinner";
import { Fonts, useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { usePauseWhenHidden } from "../../voice/useSound";
import { isByMouse } from "../MessageSurface";
import { LONG_PRESS_MS } from "../rowRules";
import { useMediaFile } from "../useMediaFile";
import { AttachmentThumb } from "./AttachmentThumb";

interface RoundVideoProps {
  video: StoredAttachment;
  onLongPress: () => void;
}

/** A still until somebody taps it: only then is the video fetched, and it plays once. */
export function RoundVideo({ video, onLongPress }: RoundVideoProps) {
  /** Counts the taps: each of them begins anew, should the one before have failed. */
  const [attempt, setAttempt] = useState(0);
  // The number is also the player's key: going from 1 to 2 throws the old player away with all its
  // state and mounts a new one.
  const play = () => setAttempt(attempt + 1);
  // Milliseconds become seconds here. A missing length counts as 0.
  const time = formatClock((video.durationMs ?? 0) / 1000);
  return (
    <View style={styles.circle}>
      <Pressable
        {...ROW_FOCUS}
        accessibilityRole="button"
        accessibilityLabel={t("Play video message, {time}", { time })}
        delayLongPress={LONG_PRESS_MS}
        onPress={play}
        onLongPress={(event) => (isByMouse(event) ? play() : onLongPress())}
        style={styles.fill}
      >
        <AttachmentThumb attachment={video} />
        <Text style={styles.time}>{time}</Text>
      </Pressable>
      {attempt === 0 ? (
        <PlayBadge size={BADGE} />
      ) : (
        <RoundPlayer key={attempt} video={video} onEnd={() => setAttempt(0)} onLongPress={onLongPress} />
      )}
    </View>
  );
}

function RoundPlayer({ video, onEnd, onLongPress }: RoundVideoProps & { onEnd: () => void }) {
  const { source, hasFailed } = useMediaFile({ attachment: video, kind: "video" });
  // What is asked of the video, while `isPlaying` is what it reports. True at first, because the
  // tap that mounted the player asked for it to play.
  const [isWanted, setWanted] = useState(true);
  const [isPlaying, setPlaying] = useState(false);
  const [progress, setProgress] = useState(0);
  const isInFront = useIsFocused();
  usePauseWhenHidden(() => setWanted(false));
  // Stands below all the hooks, which must run in each render. The spinner takes no touches, so a
  // tap goes through to the still beneath and starts the next attempt.
  if (!source) {
    // It goes on trying by itself, and so does another tap.
    return hasFailed ? <PlayBadge size={BADGE} /> : <Spinner color="#FFFFFF" style={styles.waiting} />;
  }
  // Goes by what the video does, not by what was asked: a tap while it stands still asks it to
  // play, even if that was asked before.
  const toggle = () => setWanted(!isPlaying);
  // Also leads back to the still, so a later tap begins with a new player.
  const fail = () => {
    toast(t("This video message does not play here"), "error");
    onEnd();
  };
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={isPlaying ? t("Pause") : t("Play")}
      delayLongPress={LONG_PRESS_MS}
      onPress={toggle}
      onLongPress={(event) => (isByMouse(event) ? toggle() : onLongPress())}
      style={[StyleSheet.absoluteFill, styles.player]}
    >
      <Video
        source={source}
        isPlaying={isWanted && isInFront}
        covers
        onPlaying={(next) => {
          setPlaying(next);
          // The wish follows the report. Once the video has stopped, it stays so until a tap, and
          // doesn't start by itself when the screen comes to the front again.
          setWanted(next);
        }}
        onTime={(seconds, length) => {
          // A length of 0 or NaN gives way to the one stored with the message.
          const whole = length || (video.durationMs ?? 0) / 1000;
          // With neither length known, the ring stays where it is instead of dividing by 0.
          // Otherwise 3 of 12 seconds give 0.25, and a time past the end stays at 1.
          if (whole > 0) setProgress(Math.min(1, seconds / whole));
        }}
        onEnd={onEnd}
        onError={fail}
        style={styles.fill}
      />
      {!isPlaying && <PlayBadge size={BADGE} />}
      <ProgressRing progress={progress} />
    </Pressable>
  );
}

const ROUND_VIDEO_SIZE = 220;
const BADGE = 52;
const STROKE = 3;
/**
 * Half of a stroke lies outside its path. With (220 - 3) / 2 = 108.5, its outer edge is at 110,
 * just on the rim, and the circle cuts nothing off.
 */
const RADIUS = (ROUND_VIDEO_SIZE - STROKE) / 2;
/**
 * The way round, about 681.7. The ring is a single dash of this length, pushed back by what is
 * still to come: at a progress of 0.25 by about 511.3, so a quarter shows.
 */
const LENGTH = 2 * Math.PI * RADIUS;

/** Along the edge: fills clockwise from the top. */
function ProgressRing({ progress }: { progress: number }) {
  const { accent } = useTheme();
  // Also the point the ring is turned around: an SVG circle begins at three o'clock, and -90
  // degrees bring that to the top.
  const middle = ROUND_VIDEO_SIZE / 2;
  return (
    <View style={[StyleSheet.absoluteFill, styles.ring]}>
      <Svg width={ROUND_VIDEO_SIZE} height={ROUND_VIDEO_SIZE}>
        <Circle
          cx={middle}
          cy={middle}
          r={RADIUS}
          fill="none"
          stroke={accent}
          strokeWidth={STROKE}
          strokeLinecap="round"
          strokeDasharray={LENGTH}
          strokeDashoffset={LENGTH * (1 - progress)}
          transform={`rotate(-90 ${middle} ${middle})`}
        />
      </Svg>
    </View>
  );
}

/**
 * The ring lies over the whole player, so it must let touches through, or no tap would pause the
 * video.
 */
const styles = StyleSheet.create({
  circle: {
    backgroundColor: "#000000",
    borderRadius: ROUND_VIDEO_SIZE / 2,
    height: ROUND_VIDEO_SIZE,
    overflow: "hidden",
    width: ROUND_VIDEO_SIZE,
  },
  fill: { height: "100%", width: "100%" },
  time: {
    alignSelf: "center",
    backgroundColor: "rgba(0,0,0,0.5)",
    borderRadius: 10,
    bottom: 14,
    color: "#FFFFFF",
    fontFamily: Fonts.semibold,
    fontSize: 12,
    fontVariant: ["tabular-nums"],
    paddingHorizontal: 8,
    paddingVertical: 2,
    position: "absolute",
  },
  waiting: { ...StyleSheet.absoluteFill, pointerEvents: "none" },
  player: { backgroundColor: "#000000" },
  ring: { pointerEvents: "none" },
});
