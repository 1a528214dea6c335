/*
 * Draws the floating toolbar with one button for each text format. It keeps no state: `active`
 * says which buttons are lit, and a press only reports its style through `onFormat`. The order
 * comes from `FORMAT_STYLES`, the looks from the table here.
 */
import { StyleSheet, Text, type TextStyle, View } from "react-native";
import Animated, { FadeInDown, FadeOutDown } from "react-native-reanimated";
import { msg, t } from "../../foundation/i18n";
import { choiceProps } from "../../ui/choice";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Radius, Shadow, Spacing, useTheme } from "../../ui/theme";
import { FORMAT_STYLES, type FormatStyle } from "./toggleFormat";

interface FormatBarProps {
  active: readonly FormatStyle[];
  onFormat: (style: FormatStyle) => void;
}

/**
 * The `Record` type makes the compiler ask for an entry whenever a format is added. The table is
 * built once when the module loads, so labels are only marked with `msg` here and translated by
 * `t` at each draw. An entry without a glyph, like the spoiler, gets the eye icon.
 */
const BUTTONS: Record<FormatStyle, { label: string; glyph?: string; look?: TextStyle }> = {
  bold: { label: msg("Bold"), glyph: "B", look: { fontFamily: Fonts.bold } },
  italic: { label: msg("Italic"), glyph: "I", look: { fontStyle: "italic", fontWeight: "600" } },
  strike: { label: msg("Strikethrough"), glyph: "S", look: { textDecorationLine: "line-through" } },
  code: { label: msg("Code"), glyph: "</>", look: { fontFamily: Fonts.mono, fontSize: 14 } },
  spoiler: { label: msg("Spoiler") },
};

export function FormatBar({ active, onFormat }: FormatBarProps) {
  const theme = useTheme();
  return (
    <Animated.View
      accessibilityRole="toolbar"
      accessibilityLabel={t("Formatting")}
      entering={FadeInDown.duration(160)}
      exiting={FadeOutDown.duration(120)}
      style={[
        styles.bar,
        { backgroundColor: theme.background, borderColor: theme.border },
        { ...Shadow.soft, shadowColor: theme.shadow },
      ]}
    >
      {FORMAT_STYLES.map((style) => {
        const { label, glyph, look } = BUTTONS[style];
        const isActive = active.includes(style);
        // One colour serves both the letter and the icon, so either kind of button lights up
        // alike.
        const color = isActive ? theme.accent : theme.text;
        // The button carries the spoken label, and `aria-hidden` keeps a bare "B" or "</>" from
        // being read as well. The button is 36 high, and the slop of 4 above and below makes 44 to
        // press on.
        return (
          <PressableScale
            key={style}
            {...choiceProps(isActive)}
            accessibilityLabel={t(label)}
            hitSlop={{ top: 4, bottom: 4 }}
            onPress={() => onFormat(style)}
            style={[styles.button, isActive && { backgroundColor: theme.accentSoft }]}
          >
            {glyph ? (
              <View aria-hidden>
                <Text style={[styles.glyph, look, { color }]}>{glyph}</Text>
              </View>
            ) : (
              <Icon name="eye-off-outline" size={18} color={color} />
            )}
          </PressableScale>
        );
      })}
    </Animated.View>
  );
}

/**
 * `glyph` sets the common font and size, and an entry's `look` comes after it and wins: code is
 * drawn in the mono font at 14 instead of semibold at 16.
 */
const styles = StyleSheet.create({
  bar: {
    alignSelf: "center",
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: 2,
    marginBottom: Spacing.two,
    padding: 4,
  },
  button: {
    alignItems: "center",
    borderRadius: Radius.pill,
    height: 36,
    justifyContent: "center",
    minWidth: 44,
    paddingHorizontal: 6,
  },
  glyph: { fontFamily: Fonts.semibold, fontSize: 16 },
});
