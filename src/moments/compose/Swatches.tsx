import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { MomentBackground } from "../../model/moments";
import { Gradient } from "../../platform/Gradient";
import { choiceProps } from "../../ui/choice";
import { PressableScale } from "../../ui/PressableScale";
import { Spacing } from "../../ui/theme";
import { BACKGROUND_KEYS, backgroundOf } from "../backgrounds";

interface SwatchesProps {
  value: MomentBackground;
  onChange: (background: MomentBackground) => void;
}

export function Swatches({ value, onChange }: SwatchesProps) {
  return (
    <View style={styles.row}>
      {BACKGROUND_KEYS.map((key) => (
        <PressableScale
          key={key}
          {...choiceProps(key === value)}
          accessibilityLabel={t("{key} background", { key })}
          haptic="selection"
          hitSlop={4}
          scaleTo={0.9}
          onPress={() => onChange(key)}
          style={[styles.ring, { borderColor: key === value ? "#FFFFFF" : "rgba(255,255,255,0.28)" }]}
        >
          <Gradient colors={backgroundOf(key)} style={styles.swatch} />
        </PressableScale>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", gap: Spacing.two, justifyContent: "center" },
  ring: { borderRadius: 21, borderWidth: 2, padding: 2 },
  swatch: { borderRadius: 17, height: 34, width: 34 },
});
