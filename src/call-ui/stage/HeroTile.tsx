/*
 * Shows one person large, as a face with the name below it and, while they are awaited, a caption.
 * The tile decides the ring: with a person from the room it follows their participant, without one
 * it pulses. Whether the hand is up comes from the signals in the stage context, not from the
 * props.
 */
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeOut, ZoomIn } from "react-native-reanimated";
import { useStore } from "zustand";
import { Avatar } from "../../ui/Avatar";
import { Durations, Fonts, Spacing } from "../../ui/theme";
import { useCallTheme } from "../callScheme";
import { PulseRing } from "../PulseRing";
import { HandBadge } from "../signals/HandBadge";
import { waitingText } from "./ParticipantTile";
import { SpeakingRing } from "./SpeakingRing";
import { useStage } from "./StageContext";
import type { CallTile } from "./scene";

interface HeroTileProps {
  tile: CallTile;
  displayName: string;
  avatarBlobId: string | null;
}

/**
 * Face and ring both take it, so that the ring fits around the face.
 */
const SIZE = 140;

/** The other person of a call without pictures. */
export function HeroTile({ tile: { userId, person, status }, displayName, avatarBlobId }: HeroTileProps) {
  const theme = useCallTheme();
  const { signals } = useStage();
  // The selector gives a boolean, so somebody else's hand going up doesn't draw this again.
  const isHandUp = useStore(signals.store, ({ hands }) => hands.has(userId));
  const face = <Avatar id={userId} name={displayName} avatarBlobId={avatarBlobId} size={SIZE} />;
  // Null once the status is none of the waiting ones, and then there is no caption below the name.
  const caption = waitingText(status);
  return (
    <Animated.View
      entering={ZoomIn.springify().damping(14)}
      exiting={FadeOut.duration(Durations.fast)}
      style={styles.hero}
    >
      <View>
        {person ? (
          <SpeakingRing participant={person.participant} size={SIZE}>
            {face}
          </SpeakingRing>
        ) : (
          <PulseRing active color={theme.accent} size={SIZE}>
            {face}
          </PulseRing>
        )}
        {isHandUp && <HandBadge />}
      </View>
      <View style={styles.words}>
        <Text style={styles.name}>{displayName}</Text>
        {caption && <Text style={styles.caption}>{caption}</Text>}
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  hero: { alignItems: "center", gap: Spacing.four },
  words: { alignItems: "center", gap: Spacing.one },
  name: { color: "#FFFFFF", fontFamily: Fonts.semibold, fontSize: 20, lineHeight: 26, textAlign: "center" },
  caption: { color: "rgba(255,255,255,0.7)", fontFamily: Fonts.regular, fontSize: 15, lineHeight: 20 },
});
