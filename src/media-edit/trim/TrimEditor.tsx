/*
 * Lets a person choose which stretch of a video to keep while the player loops over it. The range
 * in state, in ms, places the handles, fills the clock texts, bounds the loop and is what gets
 * cut. Drags and steps change one edge of it through clampRange, and a drag also shows the frame
 * at that edge. Done has the stretch cut into a new file, makes a thumbnail of it and hands both
 * to onDone, or calls onCancel when practically nothing would be cut away.
 */
import { useEventListener } from "expo";
import { useVideoPlayer, VideoView } from "expo-video";
import { type ComponentProps, useRef, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { formatClock } from "../../foundation/rules/voiceValues";
import { DragArea } from "../../platform/DragArea";
import { videoTools } from "../../platform/videoTools";
import { tell } from "../../ui/ask";
import { Spinner } from "../../ui/Spinner";
import { Fonts, Spacing, useTheme } from "../../ui/theme";
import { EditorFrame, OnBlack, TextButton } from "../EditorFrame";
import { withThumbnail } from "../pickMedia";
import { clampRange, isWholeVideo, MIN_TRIM_MS, type TrimEditorProps, type TrimRange } from "./trimRange";

/** In seconds. */
const REPORTS_EVERY = 0.25;
/** The player may land a little before the place it was sent to. */
const SLACK_MS = 500;
const STEP_MS = 1000;
const HANDLE_WIDTH = 22;

export function TrimEditor({ video, onCancel, onDone }: TrimEditorProps) {
  const theme = useTheme("dark");
  // 0 stands for a length not known yet. Until the player reports one, drags do nothing and Done
  // stays disabled.
  const [duration, setDuration] = useState(video.durationMs ?? 0);
  const [range, setRange] = useState<TrimRange>({ start: 0, end: duration });
  const [trackWidth, setTrackWidth] = useState(0);
  const [isCutting, setCutting] = useState(false);
  // The range as it was when the drag began. onMove adds the whole distance since then to it;
  // adding that to the current range would count earlier movement again.
  const held = useRef(range);

  const player = useVideoPlayer(video.uri, (created) => {
    created.timeUpdateEventInterval = REPORTS_EVERY;
  });
  // The player counts in seconds, everything else here in ms.
  const seek = (ms: number) => {
    player.currentTime = ms / 1000;
  };
  useEventListener(player, "statusChange", ({ status }) => {
    // The player can become ready more than once. Without the check on duration, a later report
    // would throw away the range chosen so far.
    if (status !== "readyToPlay" || duration > 0) return;
    const found = Math.round(player.duration * 1000);
    setDuration(found);
    setRange({ start: 0, end: found });
  });
  useEventListener(player, "timeUpdate", ({ currentTime }) => {
    const at = currentTime * 1000;
    // Only while playing, so that a paused player can rest on the end handle's frame during a
    // drag. With a start of 3000, landing at 2600 is accepted and 2400 is sent back; without the
    // slack, a seek that lands early could trigger the next one again and again.
    if (player.playing && (at >= range.end || at < range.start - SLACK_MS)) seek(range.start);
  });
  // When the range reaches to the video's end, the player may finish before a time update notices,
  // so the loop has to be restarted here.
  useEventListener(player, "playToEnd", () => {
    seek(range.start);
    player.play();
  });

  // Builds what one Handle needs for its edge. A start of 3000 in a video of 12000 ms lies at 75
  // on a track 300 wide. With no duration the handles wait at the two ends, which avoids dividing
  // by zero.
  const handle = (edge: keyof TrimRange) => ({
    at: duration > 0 ? (range[edge] / duration) * trackWidth : edge === "start" ? 0 : trackWidth,
    value: formatClock(range[edge] / 1000),
    onStart() {
      player.pause();
      held.current = range;
    },
    onMove(dx: number) {
      if (trackWidth === 0 || duration === 0) return;
      // Points become ms: 30 points on a track of 300 are a tenth of the video, so 1200 ms of
      // 12000.
      const moved = { ...held.current, [edge]: held.current[edge] + (dx / trackWidth) * duration };
      const next = clampRange(moved, duration, edge);
      setRange(next);
      seek(next[edge]);
    },
    // Whichever edge was dragged, playback resumes from the start of the range.
    onEnd() {
      seek(range.start);
      player.play();
    },
    // Moves the edge by whole seconds without a drag, so neither the player's position nor its
    // pause is touched; while it plays, the next time update brings it back into the range.
    onStep: (direction: number) =>
      setRange(clampRange({ ...range, [edge]: range[edge] + direction * STEP_MS }, duration, edge)),
  });
  const start = handle("start");
  const end = handle("end");

  const cut = async () => {
    // An untouched range costs no new file: the caller keeps the video it has.
    if (duration === 0 || isWholeVideo(range, duration)) return onCancel();
    setCutting(true);
    player.pause();
    try {
      // The length is passed as null because the new file's own is wanted, and a cut need not
      // match the range to the millisecond.
      const part = await withThumbnail(await videoTools.trimVideo(video.uri, range.start, range.end), null);
      // The part is spread last, so its uri and thumbnail replace the old ones, even by null.
      // Sizes that could not be read fall back to the video's, and a length of null or 0 to that
      // of the range.
      onDone({
        ...video,
        ...part,
        mime: "video/mp4", // whatever it was cut from
        width: part.width ?? video.width,
        height: part.height ?? video.height,
        durationMs: part.durationMs || Math.round(range.end - range.start),
        thumbWidth: part.thumbWidth ?? video.thumbWidth,
        thumbHeight: part.thumbHeight ?? video.thumbHeight,
      });
    } catch (error) {
      // Only a failure unlocks the buttons, with the range still as chosen. After success they
      // stay locked until the caller takes the editor away.
      setCutting(false);
      void tell(t("Could not cut the video"), errorMessage(error));
    }
  };

  return (
    <EditorFrame
      label={t("Cut video")}
      // What comes of a cut takes the video's place, so nobody may be gone by then.
      onBack={() => isCutting || onCancel()}
      isWorkedOn={!isCutting && duration > 0 && !isWholeVideo(range, duration)}
      bar={
        <>
          <TextButton label={t("Cancel")} disabled={isCutting} onPress={onCancel} />
          <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
            {t("Cut video")}
          </Text>
          <TextButton
            label={t("Done")}
            color={theme.accent}
            disabled={isCutting || duration < MIN_TRIM_MS}
            onPress={cut}
          />
        </>
      }
    >
      <View style={styles.stage}>
        <VideoView
          // Its types for browsers want more than the hook's.
          player={player as ComponentProps<typeof VideoView>["player"]}
          nativeControls={false}
          contentFit="contain"
          style={StyleSheet.absoluteFill}
        />
        {isCutting && <Spinner color={OnBlack.ink} size="large" />}
      </View>
      <View style={styles.below}>
        <View style={styles.times}>
          <Text style={styles.time}>{start.value}</Text>
          <Text style={styles.kept}>
            {t("{value} kept", { value: formatClock((range.end - range.start) / 1000) })}
          </Text>
          <Text style={styles.time}>{end.value}</Text>
        </View>
        <View onLayout={({ nativeEvent }) => setTrackWidth(nativeEvent.layout.width)} style={styles.track}>
          <View style={[styles.cutAway, { left: 0, width: start.at }]} />
          <View style={[styles.cutAway, { left: end.at, right: 0 }]} />
          <View
            style={[styles.keptPart, { borderColor: theme.accent, left: start.at, width: end.at - start.at }]}
          />
          <Handle label={t("Start of the cut")} {...start} />
          <Handle label={t("End of the cut")} {...end} />
        </View>
        <Text style={styles.hint}>{t("Drag the ends to keep only part of the video")}</Text>
      </View>
    </EditorFrame>
  );
}

interface HandleProps {
  label: string;
  /** On the track, in points. */
  at: number;
  value: string;
  onStart: () => void;
  onMove: (dx: number) => void;
  onEnd: () => void;
  onStep: (direction: number) => void;
}

/**
 * The callbacks go straight to DragArea. Half the width is taken off so that the handle's middle
 * marks the edge: at 75, its left side is at 64.
 */
function Handle({ label, at, value, ...drag }: HandleProps) {
  const theme = useTheme("dark");
  return (
    <DragArea
      {...drag}
      accessible
      role="slider"
      aria-label={label}
      aria-valuetext={value}
      hitSlop={14}
      style={[styles.handle, { backgroundColor: theme.accent, left: at - HANDLE_WIDTH / 2 }]}
    >
      <View style={[styles.grip, { backgroundColor: theme.onAccent }]} />
    </DragArea>
  );
}

/**
 * The base of the text styles below. It is spread first in each, so that their own font and size
 * win.
 */
const label = { color: OnBlack.ink, fontFamily: Fonts.medium, fontSize: 14 } as const;

const styles = StyleSheet.create({
  title: { ...label, flexShrink: 1, fontFamily: Fonts.semibold, fontSize: 16 },
  stage: { flex: 1, justifyContent: "center", marginVertical: Spacing.two, minHeight: 0 },
  below: { gap: Spacing.two, paddingHorizontal: Spacing.four },
  times: { alignItems: "center", flexDirection: "row", justifyContent: "space-between" },
  time: { ...label, fontVariant: ["tabular-nums"] },
  kept: { ...label, fontFamily: Fonts.semibold },
  track: { backgroundColor: OnBlack.button, borderRadius: 6, height: 44 },
  cutAway: { backgroundColor: "rgba(0,0,0,0.6)", bottom: 0, position: "absolute", top: 0 },
  keptPart: { borderBottomWidth: 3, borderTopWidth: 3, bottom: 0, position: "absolute", top: 0 },
  handle: {
    alignItems: "center",
    borderRadius: 6,
    bottom: -4,
    justifyContent: "center",
    position: "absolute",
    top: -4,
    width: HANDLE_WIDTH,
  },
  grip: { borderRadius: 1, height: 18, opacity: 0.7, width: 2 },
  hint: { ...label, color: "rgba(255,255,255,0.75)", fontSize: 13, textAlign: "center" },
});
