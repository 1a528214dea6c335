import { CameraView } from "expo-camera";
import { useEffect, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { prepareQrDecoder } from "../platform/qrDecoder";
import { Button } from "./Button";
import { BottomSheet } from "./Sheet";
import { ThemedText } from "./Text";
import { Radius, Spacing, useTheme } from "./theme";

interface QrScannerProps {
  /** Ask for the camera before: see `askForCamera`. */
  visible: boolean;
  title: string;
  /** What to hold inside the frame. */
  hint: string;
  /** Once for each opening, with the text of the first code. The owner closes the sheet. */
  onScanned: (text: string) => void;
  onClose: () => void;
}

prepareQrDecoder();

export function QrScanner({ visible, title, hint, onScanned, onClose }: QrScannerProps) {
  const theme = useTheme();
  // The camera reads the same code many times a second.
  const hasReported = useRef(false);
  useEffect(() => {
    if (visible) hasReported.current = false;
  }, [visible]);

  const report = (text: string) => {
    if (hasReported.current) return;
    hasReported.current = true;
    onScanned(text);
  };

  return (
    <BottomSheet visible={visible} title={title} onClose={onClose}>
      <View style={styles.content}>
        <View
          accessible
          accessibilityRole="image"
          accessibilityLabel={t("Camera viewfinder")}
          style={[styles.viewfinder, { backgroundColor: theme.surface, borderColor: theme.border }]}
        >
          {visible && (
            <CameraView
              facing="back"
              barcodeScannerSettings={{ barcodeTypes: ["qr"] }}
              onBarcodeScanned={({ data }) => report(data)}
              style={StyleSheet.absoluteFill}
            />
          )}
          <View style={[styles.aim, { borderColor: theme.onAccent }]} />
        </View>
        <ThemedText secondary style={styles.hint}>
          {hint}
        </ThemedText>
        <Button title={t("Cancel")} variant="ghost" onPress={onClose} />
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  content: { gap: Spacing.three, paddingHorizontal: Spacing.four, paddingTop: Spacing.two },
  viewfinder: {
    alignItems: "center",
    alignSelf: "center",
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    height: 264,
    justifyContent: "center",
    overflow: "hidden",
    width: 264,
  },
  aim: {
    borderRadius: Radius.md,
    borderWidth: 2,
    height: 190,
    opacity: 0.8,
    pointerEvents: "none",
    width: 190,
  },
  hint: { fontSize: 14, lineHeight: 20, textAlign: "center" },
});
