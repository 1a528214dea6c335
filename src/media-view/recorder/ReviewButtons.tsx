import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { IconButton } from "../../ui/IconButton";
import { Spacing } from "../../ui/theme";
import { WHITE } from "../ViewerHeader";

interface ReviewButtonsProps {
  isSending: boolean;
  onDelete: () => void;
  onRetake: () => void;
  onSend: () => void;
}

export function ReviewButtons({ isSending, onDelete, onRetake, onSend }: ReviewButtonsProps) {
  const quiet = { variant: "plain", size: 56, iconSize: 24, color: WHITE, style: styles.quiet } as const;
  return (
    <View style={styles.row}>
      <IconButton {...quiet} icon="trash-outline" accessibilityLabel={t("Delete")} onPress={onDelete} />
      <IconButton
        {...quiet}
        icon="refresh"
        accessibilityLabel={t("Retake")}
        disabled={isSending}
        onPress={onRetake}
      />
      <IconButton
        icon="send"
        variant="accent"
        size={72}
        iconSize={28}
        accessibilityLabel={t("Send video message")}
        disabled={isSending}
        onPress={onSend}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.four },
  quiet: { backgroundColor: "rgba(255,255,255,0.14)" },
});
