import { LinearGradient } from "expo-linear-gradient";
import { StyleSheet, View } from "react-native";
import { Icon, type IconName } from "./Icon";
import { Shadow, useTheme } from "./theme";

/** The badge at the head of pages that stand in the way of the app: a lock, a key, an update. */
export function GradientMark({ icon }: { icon: IconName }) {
  const theme = useTheme();
  return (
    <View style={[styles.glow, { ...Shadow.glow, backgroundColor: theme.accent, shadowColor: theme.accent }]}>
      <LinearGradient
        colors={[theme.gradientStart, theme.gradientEnd]}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 1 }}
        style={styles.mark}
      >
        <Icon name={icon} size={34} color="#FFFFFF" />
      </LinearGradient>
    </View>
  );
}

const SIZE = 84;

const styles = StyleSheet.create({
  glow: { borderRadius: 26, height: SIZE, width: SIZE },
  mark: { alignItems: "center", borderRadius: 26, flex: 1, justifyContent: "center", overflow: "hidden" },
});
