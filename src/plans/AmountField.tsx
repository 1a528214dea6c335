/*
 * Draws a large input for an amount of money with the currency's symbol before it. The text
 * belongs to the parent: what is typed goes out through onChangeText and comes back as value. Only
 * the focus is kept here, to colour the frame.
 */
import { useState } from "react";
import { StyleSheet, TextInput, View } from "react-native";
import { t } from "../foundation/i18n";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { currencySymbol, zeroAmount } from "./amounts";

interface AmountFieldProps {
  /**
   * The text as typed. It is neither parsed nor checked here, so the parent has to do that.
   */
  value: string;
  onChangeText: (text: string) => void;
  currency: string;
  autoFocus: boolean;
}

/** It is large as it is, and the whole amount has to be seen. */
const MOST_ENLARGED = 1.3;

/**
 * The symbol is hidden from screen readers, since the input's label already names the currency.
 */
export function AmountField({ value, onChangeText, currency, autoFocus }: AmountFieldProps) {
  const theme = useTheme();
  const [hasFocus, setHasFocus] = useState(false);
  return (
    <View
      style={[
        styles.field,
        { backgroundColor: theme.surface, borderColor: hasFocus ? theme.accent : "transparent" },
      ]}
    >
      <ThemedText aria-hidden secondary maxFontSizeMultiplier={MOST_ENLARGED} style={styles.symbol}>
        {currencySymbol(currency)}
      </ThemedText>
      <TextInput
        maxFontSizeMultiplier={MOST_ENLARGED}
        accessibilityLabel={t("Amount in {currency}", { currency })}
        placeholder={zeroAmount(currency)}
        placeholderTextColor={theme.textTertiary}
        autoFocus={autoFocus}
        keyboardType="decimal-pad"
        inputMode="decimal"
        value={value}
        onChangeText={onChangeText}
        onFocus={() => setHasFocus(true)}
        onBlur={() => setHasFocus(false)}
        style={[styles.input, { color: theme.text }]}
      />
    </View>
  );
}

/**
 * The border keeps its width without focus and merely turns transparent, so nothing moves when the
 * focus comes or goes. The minWidth of 0 lets the input shrink beside a wide symbol.
 */
const styles = StyleSheet.create({
  field: {
    alignItems: "center",
    borderRadius: Radius.lg,
    borderWidth: 1.5,
    flexDirection: "row",
    gap: Spacing.two,
    paddingHorizontal: Spacing.three,
  },
  symbol: { fontFamily: Fonts.semibold, fontSize: 26, lineHeight: 34 },
  input: {
    flex: 1,
    fontFamily: Fonts.semibold,
    fontSize: 40,
    fontVariant: ["tabular-nums"],
    minWidth: 0,
    // The frame around it shows the focus.
    outlineWidth: 0,
    paddingVertical: 14,
  },
});
