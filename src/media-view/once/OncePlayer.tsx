/*
 * Plays a view-once video inside one large button that pauses and resumes it, until the end of the
 * video disables the button. Three things must come together for it to play: the parent shows it,
 * the person has not paused it, and it has not ended.
 */
import { useState } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../../foundation/i18n";
import { Video } from "../../platform/Video";
import { Icon } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { WHITE } from "../ViewerHeader";

interface OncePlayerProps {
  uri: string;
  /** Until then it only loads, and it waits while something lies over it. */
  isShowing: boolean;
  onReady: () => void;
  onError: () => void;
}

/** Plays a video a single time. It can be paused, but not seen again. */
export function OncePlayer({ uri, isShowing, onReady, onError }: OncePlayerProps) {
  const { bottom } = useSafeAreaInsets();
  // State keeps the same source object through all renders, so the player isn't handed a new one
  // each time. A changed uri is not followed: that takes a newly mounted player.
  const [source] = useState({ uri });
  // Starts as true, so the video begins as soon as isShowing does. Until then the player's reports
  // are dropped, or its standing still would count as a pause.
  const [isPlaying, setPlaying] = useState(true);
  // Never goes back to false. It overrules isPlaying, so neither a tap nor a late report from the
  // player starts the video again.
  const [hasEnded, setEnded] = useState(false);
  const label = isPlaying ? t("Pause") : t("Play");
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={hasEnded ? t("Video played") : label}
      disabled={hasEnded}
      onPress={() => setPlaying(!isPlaying)}
      style={[styles.fill, { marginBottom: bottom }]}
    >
      <Video
        source={source}
        isPlaying={isShowing && isPlaying && !hasEnded}
        onReady={onReady}
        onPlaying={(next) => isShowing && setPlaying(next)}
        onEnd={() => setEnded(true)}
        onError={onError}
        style={styles.fill}
      />
      {hasEnded ? (
        <View style={[styles.over, styles.dimmed]}>
          <ThemedText style={styles.words}>{t("That was it. It is gone once you close this.")}</ThemedText>
        </View>
      ) : (
        !isPlaying && (
          <View style={styles.over}>
            <Icon name="play" size={72} color={WHITE} />
          </View>
        )
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  over: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    justifyContent: "center",
    padding: Spacing.five,
    pointerEvents: "none",
  },
  dimmed: { backgroundColor: "rgba(0,0,0,0.6)" },
  words: { color: WHITE, textAlign: "center" },
});
