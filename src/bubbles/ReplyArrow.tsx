/*
 * Draws an accent-coloured arrow on a round ground of 32 by 32; it takes no props, so place and
 * any motion are up to whoever shows it.
 */
import { StyleSheet, View } from "react-native";
import { Icon } from "../ui/Icon";
import { Radius, useTheme } from "../ui/theme";

export function ReplyArrow() {
  const theme = useTheme();
  return (
    <View style={[styles.disc, { backgroundColor: theme.surface }]}>
      <Icon name="arrow-undo" size={17} color={theme.accent} />
    </View>
  );
}

const styles = StyleSheet.create({
  disc: { alignItems: "center", borderRadius: Radius.pill, height: 32, justifyContent: "center", width: 32 },
});
