/*
 * Draws a wrapping row of round gradient swatches, one for each entry of ACCENT_NAMES, and reports
 * a tapped one through onChange. The caller holds the choice: it comes in as value, and nothing
 * here remembers a tap. With allowDefault a dashed swatch stands in front, which reports null and
 * counts as chosen while value is null. The colours come from ACCENTS for the current scheme.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { t } from "../foundation/i18n";
import { ACCENT_NAMES, type AccentName } from "../foundation/rules/accentNames";
import { ACCENTS } from "./accents";
import { choiceProps } from "./choice";
import type { Color } from "./colors";
import { Icon } from "./Icon";
import { PressableScale } from "./PressableScale";
import { Radius, useScheme, useTheme } from "./theme";

interface AccentSwatchesProps {
  /** Null for the default choice. */
  value: string | null;
  /**
   * Called on every tap, also on the swatch that is already chosen. Null comes only from the
   * default swatch.
   */
  onChange: (accent: AccentName | null) => void;
  /** Offers the accent of the whole app in front. */
  allowDefault?: boolean;
}

export function AccentSwatches({ value, onChange, allowDefault = false }: AccentSwatchesProps) {
  const theme = useTheme();
  const scheme = useScheme();
  // The ring adds 2 of border and 3 of padding on each side, so 36 becomes 46 points across and 30
  // becomes 40. The hitSlop of 4 brings the smaller one to 48.
  const size = allowDefault ? 30 : 36;
  // An unchosen ring turns transparent but keeps its width, so no swatch moves or changes its size
  // when the choice does.
  const ringFor = (isChosen: boolean, color: Color): StyleProp<ViewStyle> => [
    styles.ring,
    { borderColor: isChosen ? color : "transparent" },
  ];
  return (
    <View style={[styles.row, allowDefault && styles.apart]}>
      {allowDefault && (
        <PressableScale
          {...choiceProps(value === null)}
          accessibilityLabel={t("Same as the app")}
          haptic="selection"
          hitSlop={4}
          onPress={() => onChange(null)}
          style={ringFor(value === null, theme.text)}
        >
          <View
            style={[
              styles.swatch,
              styles.default,
              { borderColor: theme.textTertiary, height: size, width: size },
            ]}
          >
            <Icon name="color-palette-outline" size={16} color={theme.textSecondary} />
          </View>
        </PressableScale>
      )}
      {ACCENT_NAMES.map((name) => {
        const { accent, onAccent, gradientStart, gradientEnd } = ACCENTS[name][scheme];
        // The value is a plain string, so it may match no name; then no accent is marked.
        const isChosen = name === value;
        return (
          <PressableScale
            key={name}
            {...choiceProps(isChosen)}
            accessibilityLabel={ACCENTS[name].label}
            haptic="selection"
            hitSlop={allowDefault ? 4 : undefined}
            onPress={() => onChange(name)}
            style={ringFor(isChosen, accent)}
          >
            <View
              style={[
                styles.swatch,
                {
                  backgroundImage: `linear-gradient(to bottom right, ${gradientStart}, ${gradientEnd})`,
                  height: size,
                  width: size,
                },
              ]}
            >
              {isChosen && <Icon name="checkmark" size={18} color={onAccent} />}
            </View>
          </PressableScale>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", flexWrap: "wrap" },
  apart: { gap: 4 },
  ring: { borderRadius: Radius.pill, borderWidth: 2, padding: 3 },
  swatch: { alignItems: "center", borderRadius: Radius.pill, justifyContent: "center" },
  default: { borderStyle: "dashed", borderWidth: 1.5 },
});
