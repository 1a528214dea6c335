import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { Icon, type IconName } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { Spacing, useTheme } from "../ui/theme";

/** Beside the title "Chats". */
export function ChatsHeaderButtons() {
  return (
    <View style={styles.row}>
      <HeaderButton icon="search" size={22} label={t("Search")} path="/search" />
      <HeaderButton icon="create-outline" size={24} label={t("New chat")} path="/chat/new" />
    </View>
  );
}

interface HeaderButtonProps {
  icon: IconName;
  size: number;
  label: string;
  path: string;
}

function HeaderButton({ icon, size, label, path }: HeaderButtonProps) {
  const theme = useTheme();
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={12}
      onPress={() => router.navigate(path)}
    >
      <Icon name={icon} size={size} color={theme.accent} />
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.four },
});
