import type { VideoTrack } from "livekit-client";
import type { StyleProp, ViewStyle } from "react-native";

export interface CallVideoProps {
  track: VideoTrack;
  fit: "cover" | "contain";
  /** One's own face, as in a mirror. */
  mirror?: boolean;
  /** On phones, pictures have an order of their own. */
  zOrder?: number;
  style?: StyleProp<ViewStyle>;
}
