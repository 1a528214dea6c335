/*
 * Shows a small cloud over an upload and follows its progress in the upload store, by the id it is
 * given.
 */
import { StyleSheet, Text } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { useUploadStore } from "../../sync/uploadProgress";
import { Icon } from "../../ui/Icon";
import { Fonts } from "../../ui/theme";

const FADE_MS = 150;

/** Lies over a picture that is on its way, with how far it has come once that is known. It takes no touches. */
export function UploadBadge({ id }: { id: string }) {
  // Undefined leaves the cloud alone without a number, while 0 already reads "0%". A progress of
  // 0.426 reads "43%".
  const progress = useUploadStore((store) => store.progress[id]);
  return (
    <Animated.View
      entering={FadeIn.duration(FADE_MS)}
      exiting={FadeOut.duration(FADE_MS)}
      style={styles.badge}
    >
      <Icon name="cloud-upload-outline" size={15} color="#FFFFFF" />
      {progress !== undefined && <Text style={styles.percent}>{`${Math.round(progress * 100)}%`}</Text>}
    </Animated.View>
  );
}

/**
 * Being absolute, the badge sits 8 from the top and right of whichever parent it is put in, and
 * moves nothing else there.
 */
const styles = StyleSheet.create({
  badge: {
    alignItems: "center",
    backgroundColor: "rgba(10,14,26,0.62)",
    borderRadius: 12,
    flexDirection: "row",
    gap: 4,
    paddingHorizontal: 8,
    paddingVertical: 4,
    pointerEvents: "none",
    position: "absolute",
    right: 8,
    top: 8,
  },
  percent: { color: "#FFFFFF", fontFamily: Fonts.semibold, fontSize: 12, fontVariant: ["tabular-nums"] },
});
