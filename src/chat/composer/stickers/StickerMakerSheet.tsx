/*
 * Shows a sticker while it is being cut out of a photo and, once made, offers to send or save it.
 * The making comes from the hook behind it, whose status decides between a spinner and the
 * picture. The sheet makes and stores nothing: its buttons hand the finished sticker back to the
 * parent.
 */
import { Image } from "expo-image";
import { StyleSheet, View } from "react-native";
import { t } from "../../../foundation/i18n";
import type { MadeSticker } from "../../../stickers/makeSticker";
import { Button } from "../../../ui/Button";
import { BottomSheet } from "../../../ui/Sheet";
import { Spinner } from "../../../ui/Spinner";
import { ThemedText } from "../../../ui/Text";
import { Radius, Spacing, useTheme } from "../../../ui/theme";
import { useLastGiven } from "../../../ui/useLastGiven";
import type { Making } from "./useStickerMaker";

interface StickerMakerSheetProps {
  /** Null closes the sheet. */
  making: Making | null;
  /**
   * Called with a finished sticker only: until there is one the button is disabled, and its
   * handler checks again. The same holds for saving.
   */
  onSend: (sticker: MadeSticker) => void;
  onSave: (sticker: MadeSticker) => void;
  onClose: () => void;
}

/** Shows the sticker that was made of a photo, to be sent or kept. */
export function StickerMakerSheet({ making, onSend, onSave, onClose }: StickerMakerSheetProps) {
  const theme = useTheme();
  // Visibility follows making itself, while all that is drawn goes through this value.
  const shown = useLastGiven(making);
  // Null for any status but made. The spinner, the note and both buttons depend on this one value,
  // so they change together.
  const sticker = shown?.status === "made" ? shown.sticker : null;
  return (
    <BottomSheet visible={making !== null} title={t("New sticker")} onClose={onClose}>
      <View style={styles.content}>
        <View style={[styles.stage, { backgroundColor: theme.surfaceRaised }]}>
          {sticker ? (
            <Image
              accessible
              accessibilityLabel={t("Your new sticker")}
              source={sticker.uri}
              contentFit="contain"
              style={styles.picture}
            />
          ) : (
            <Spinner size="large" />
          )}
        </View>
        <ThemedText type="small" secondary style={styles.note}>
          {noteOn(sticker)}
        </ThemedText>
        <Button
          icon="send"
          title={t("Send")}
          disabled={!sticker}
          onPress={() => sticker && onSend(sticker)}
          style={styles.button}
        />
        <Button
          variant="secondary"
          title={t("Save to my stickers")}
          disabled={!sticker}
          onPress={() => sticker && onSave(sticker)}
          style={styles.button}
        />
      </View>
    </BottomSheet>
  );
}

/**
 * Three cases: still at work, subject cut out, or the whole photo used because no subject was
 * found. The last is no failure, and that sticker can be sent and saved like the other.
 */
function noteOn(sticker: MadeSticker | null): string {
  if (!sticker) return t("Cutting it out of your photo, on this phone…");
  return sticker.cutOut
    ? t("Cut out of your photo, on this phone.")
    : t("Could not cut a subject out of this photo, so the sticker is the whole photo.");
}

/**
 * The stage has a fixed size, so the sheet keeps its layout when the picture replaces the spinner.
 * At 200 in a stage of 220, the picture has 10 points free on each side.
 */
const styles = StyleSheet.create({
  content: {
    alignItems: "center",
    gap: Spacing.three,
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.two,
  },
  stage: {
    alignItems: "center",
    borderRadius: Radius.lg,
    height: 220,
    justifyContent: "center",
    width: 220,
  },
  picture: { borderRadius: Radius.md, height: 200, width: 200 },
  note: { textAlign: "center" },
  button: { alignSelf: "stretch" },
});
