/*
 * Explains where sticker files can be found and offers a button to choose them. The sheet reads no
 * files and keeps no state: the parent decides when it is visible and starts the import.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../../foundation/i18n";
import { Button } from "../../../ui/Button";
import { BottomSheet } from "../../../ui/Sheet";
import { ThemedText } from "../../../ui/Text";
import { Spacing } from "../../../ui/theme";

interface StickerImportSheetProps {
  visible: boolean;
  /**
   * Called by the button, which does not close the sheet. The parent has to do so, as
   * StickerButton does before it opens the file choice.
   */
  onChoose: () => void;
  /**
   * Also leaves the closing to the parent, which must turn visible off.
   */
  onClose: () => void;
}

export function StickerImportSheet({ visible, onChoose, onClose }: StickerImportSheetProps) {
  return (
    <BottomSheet visible={visible} title={t("Import stickers")} onClose={onClose}>
      <View style={styles.content}>
        <ThemedText>
          {t(
            "WhatsApp keeps every sticker you sent or got in a folder: in the files that open, go to Android › media › com.whatsapp › WhatsApp › Media › WhatsApp Stickers, select them all and tap Select.",
          )}
        </ThemedText>
        <ThemedText type="small" secondary>
          {t(
            "Pictures and zip files work too. Animated stickers keep moving, and one already in My stickers is not added twice.",
          )}
        </ThemedText>
        <Button icon="folder-open-outline" title={t("Choose files")} onPress={onChoose} />
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  content: { gap: Spacing.three, paddingHorizontal: Spacing.four, paddingVertical: Spacing.two },
});
