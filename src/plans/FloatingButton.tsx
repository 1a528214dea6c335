import { StyleSheet, View } from "react-native";
import { Button } from "../ui/Button";
import type { IconName } from "../ui/Icon";
import { useBottomSpace } from "../ui/layout";
import { Spacing } from "../ui/theme";

interface FloatingButtonProps {
  title: string;
  icon: IconName;
  onPress: () => void;
}

/** What the content below it needs to stay free at its end. */
export const FLOATING_ROOM = 110;

/** Stays at the foot of a page that scrolls. */
export function FloatingButton(button: FloatingButtonProps) {
  const bottom = useBottomSpace(Spacing.three);
  return (
    <View style={[styles.place, { bottom }]}>
      <Button {...button} size="lg" style={styles.button} />
    </View>
  );
}

const styles = StyleSheet.create({
  place: { alignItems: "center", left: 0, pointerEvents: "box-none", position: "absolute", right: 0 },
  button: { borderRadius: 28 },
});
