/*
 * Draws what the floating window holds when there is no video: a face in a pulsing ring, with a
 * line of status below. It keeps no state of its own and takes only its colors from the call
 * theme. Whoever renders it decides when the ring pulses and whether the badge for a muted
 * microphone shows.
 */
import { StyleSheet, Text, View } from "react-native";
import { Avatar } from "../../ui/Avatar";
import { Icon } from "../../ui/Icon";
import { Fonts } from "../../ui/theme";
import { useCallTheme } from "../callScheme";
import { PulseRing } from "../PulseRing";
import { WINDOW_COLOR } from "./FloatingWindow";
import type { CallPeople } from "./useCallPeople";
import { WINDOW_WIDTH } from "./windowPlace";

interface FaceViewProps {
  face: CallPeople["face"];
  /** Somebody is rung, or speaks. */
  ring: boolean;
  /**
   * Left out, it counts as false: no badge shows.
   */
  muted?: boolean;
  status: string;
}

/**
 * Ring and avatar share this size, so the ring fits the face.
 */
const FACE = 52;

/** Of a call without a picture to show. */
export function FaceView({ face, ring, muted = false, status }: FaceViewProps) {
  const theme = useCallTheme();
  return (
    <View style={styles.column}>
      <PulseRing active={ring} color={theme.accent} size={FACE}>
        <Avatar {...face} size={FACE} />
        {muted && (
          <View style={[styles.muted, { backgroundColor: theme.danger }]}>
            <Icon name="mic-off" size={10} color="#FFFFFF" />
          </View>
        )}
      </PulseRing>
      <Text numberOfLines={1} maxFontSizeMultiplier={1.2} style={styles.status}>
        {status}
      </Text>
    </View>
  );
}

/**
 * The badge's border has the window's color, which sets it apart from the avatar it overlaps. The
 * status keeps 6 free on either side, as the column is centered and the text is 12 narrower than
 * the window.
 */
const styles = StyleSheet.create({
  column: { alignItems: "center", gap: 6, paddingTop: 14 },
  muted: {
    alignItems: "center",
    borderColor: WINDOW_COLOR,
    borderRadius: 9,
    borderWidth: 1.5,
    bottom: -2,
    height: 18,
    justifyContent: "center",
    position: "absolute",
    right: -2,
    width: 18,
  },
  status: {
    color: "#FFFFFF",
    fontFamily: Fonts.medium,
    fontSize: 12,
    fontVariant: ["tabular-nums"],
    lineHeight: 16,
    maxWidth: WINDOW_WIDTH - 12,
  },
});
