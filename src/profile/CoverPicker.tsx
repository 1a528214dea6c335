import { Image } from "expo-image";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { Gradient } from "../platform/Gradient";
import { gradientForId } from "../ui/Avatar";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { Spinner } from "../ui/Spinner";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing } from "../ui/theme";
import { useMediaSource } from "../ui/useMediaSource";
import type { CoverChoice } from "./useCoverChoice";

export function CoverPicker({ userId, cover }: { userId: string; cover: CoverChoice }) {
  const { blobId, localUri, isUploading, changeCover, remove } = cover;
  const source = useMediaSource({ blobId, localUri });
  return (
    <Gradient colors={gradientForId(userId)} style={styles.cover}>
      {source && (
        <Image source={source} contentFit="cover" cachePolicy="disk" style={StyleSheet.absoluteFill} />
      )}
      <View style={styles.buttons}>
        <PressableScale accessibilityRole="button" onPress={() => void changeCover()} style={styles.button}>
          {isUploading ? (
            <Spinner size={18} color="#FFFFFF" />
          ) : (
            <Icon name="image-outline" size={18} color="#FFFFFF" />
          )}
          <ThemedText type="small" style={styles.label}>
            {source ? t("Change cover") : t("Add a cover")}
          </ThemedText>
        </PressableScale>
        {blobId && !isUploading && (
          <PressableScale
            accessibilityRole="button"
            accessibilityLabel={t("Remove the cover")}
            onPress={remove}
            style={styles.button}
          >
            <Icon name="trash-outline" size={18} color="#FFFFFF" />
          </PressableScale>
        )}
      </View>
    </Gradient>
  );
}

const styles = StyleSheet.create({
  // On a phone held sideways it would fill the screen.
  cover: {
    alignSelf: "center",
    aspectRatio: 16 / 9,
    borderRadius: Radius.lg,
    justifyContent: "flex-end",
    maxWidth: 480,
    overflow: "hidden",
    padding: 12,
    width: "100%",
  },
  buttons: { flexDirection: "row", gap: Spacing.two, justifyContent: "flex-end" },
  button: {
    alignItems: "center",
    backgroundColor: "rgba(8,10,24,0.55)",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.two,
    justifyContent: "center",
    minHeight: 44,
    minWidth: 44,
    paddingHorizontal: 13,
  },
  label: { color: "#FFFFFF", fontFamily: Fonts.semibold },
});
