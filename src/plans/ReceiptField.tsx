/*
 * Shows an expense's receipt as a small card, or the buttons to add one while there is no picture
 * to show. The picture may come from the phone before it has a blob id, so it can be seen during
 * the upload but opened only afterwards. Choosing, uploading and removing are all done by the
 * caller.
 */
import { Image } from "expo-image";
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { OPENS_CAMERA } from "../platform/hasCamera";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { IconButton } from "../ui/IconButton";
import { PressableScale } from "../ui/PressableScale";
import { Spinner } from "../ui/Spinner";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { useMediaSource } from "../ui/useMediaSource";

interface ReceiptFieldProps {
  /** Null while there is none, or while it is on its way. */
  blobId: string | null;
  localUri: string | null;
  isUploading: boolean;
  addReceipt: (source: "camera" | "library") => Promise<void>;
  onRemove: () => void;
}

export function ReceiptField({ blobId, localUri, isUploading, addReceipt, onRemove }: ReceiptFieldProps) {
  const theme = useTheme();
  // Either a blob id or a local file can supply the picture. A thumbnail is enough, as it is drawn
  // only 52 by 52.
  const source = useMediaSource({ blobId, localUri, thumb: true });
  // Without a camera to open, the photo library button stands alone and, through `flex: 1`, takes
  // the whole row.
  if (!source) {
    return (
      <View style={styles.buttons}>
        {OPENS_CAMERA && (
          <Button
            title={t("Snap receipt")}
            icon="camera-outline"
            variant="secondary"
            onPress={() => void addReceipt("camera")}
            style={styles.button}
          />
        )}
        <Button
          title={t("From photos")}
          icon="images-outline"
          variant="secondary"
          onPress={() => void addReceipt("library")}
          style={styles.button}
        />
      </View>
    );
  }
  // The viewer is addressed by blob id, so a picture that exists only as a local file has nowhere
  // to open; the pressable is disabled for the same reason.
  const open = () => {
    if (blobId) router.navigate({ pathname: "/media/[blobId]", params: { blobId, kind: "image" } });
  };
  // The spinner takes the place of the remove button, so a receipt can't be removed from here
  // while it is uploading.
  return (
    <Card style={styles.card}>
      <PressableScale
        accessibilityRole="imagebutton"
        accessibilityLabel={t("Open the receipt")}
        disabled={!blobId}
        onPress={open}
      >
        <Image
          accessibilityLabel=""
          source={source}
          contentFit="cover"
          style={[styles.picture, { backgroundColor: theme.surfaceRaised }]}
        />
      </PressableScale>
      <View style={styles.words}>
        <ThemedText type="bodyStrong">{t("Receipt")}</ThemedText>
        <ThemedText type="small" secondary>
          {isUploading ? t("Uploading…") : t("Everyone in the chat can open it.")}
        </ThemedText>
      </View>
      {isUploading ? (
        <Spinner />
      ) : (
        <IconButton
          icon="close"
          variant="plain"
          color={theme.textSecondary}
          accessibilityLabel={t("Remove the receipt")}
          onPress={onRemove}
        />
      )}
    </Card>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: "row", gap: 12 },
  button: { flex: 1, paddingHorizontal: Spacing.two },
  card: { alignItems: "center", flexDirection: "row", gap: 12, padding: 12 },
  picture: { borderRadius: Radius.sm, height: 52, width: 52 },
  words: { flex: 1 },
});
