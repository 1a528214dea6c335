import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { VIDEO_NOTE_MAX_SECONDS } from "../../media-edit/videoNoteSession";
import { Brand, useTheme } from "../../ui/theme";
import { ProgressRing } from "./ProgressRing";
import { useElapsed } from "./useElapsed";

interface RoundPictureProps {
  size: number;
  /** When the recording began that is under way. */
  since: number | null;
  /** Fills the square. */
  children: ReactNode;
}

export function RoundPicture({ size, since, children }: RoundPictureProps) {
  return (
    <View style={{ height: size, width: size }}>
      <View style={styles.square}>
        {children}
        {/* Cameras and players don't let themselves be cut to a circle: a frame covers their corners. */}
        <View
          style={[
            styles.frame,
            {
              borderRadius: size,
              borderWidth: size / 2,
              height: 2 * size,
              left: -size / 2,
              top: -size / 2,
              width: 2 * size,
            },
          ]}
        />
      </View>
      {since !== null && <Progress size={size} since={since} />}
    </View>
  );
}

function Progress({ size, since }: { size: number; since: number }) {
  const { danger } = useTheme("dark");
  const progress = useElapsed(since) / (1000 * VIDEO_NOTE_MAX_SECONDS);
  return <ProgressRing size={size} progress={progress} color={danger} />;
}

const styles = StyleSheet.create({
  square: { flex: 1, overflow: "hidden" },
  frame: { borderColor: Brand.night, pointerEvents: "none", position: "absolute" },
});
