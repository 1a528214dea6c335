/*
 * A card that explains one way to add a device and has a button for it. It keeps no state: texts,
 * progress and the action come from the parent.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { Icon, type IconName } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";

interface NewDeviceCardProps {
  icon: IconName;
  title: string;
  text: string;
  /** What the button says that opens the scanner. */
  action: string;
  /**
   * True while keys are being handed over, not while the camera is open.
   */
  isRunning: boolean;
  onPress: () => void;
}

/**
 * Only the button reacts to a press, and its hint tells screen reader users that the camera opens.
 */
export function NewDeviceCard({ icon, title, text, action, isRunning, onPress }: NewDeviceCardProps) {
  const theme = useTheme();
  return (
    <Card style={styles.card}>
      <View style={styles.head}>
        <Icon name={icon} size={26} color={theme.accent} />
        <View style={styles.words}>
          <ThemedText type="bodyStrong">{title}</ThemedText>
          <ThemedText type="small" secondary>
            {text}
          </ThemedText>
        </View>
      </View>
      <Button
        title={action}
        icon="scan-outline"
        accessibilityHint={t("Opens the camera")}
        loading={isRunning}
        onPress={onPress}
      />
    </Card>
  );
}

/**
 * The words take the width left beside the icon, so long texts wrap there.
 */
const styles = StyleSheet.create({
  card: { gap: Spacing.three },
  head: { flexDirection: "row", gap: Spacing.three },
  words: { flex: 1, gap: Spacing.one },
});
