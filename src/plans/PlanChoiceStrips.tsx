/*
 * Offers the three choices a plan is made with, its cover, its emoji and its currency, as variants
 * of one shared strip. Each passes the caller's `value` and `onChange` straight through and adds
 * only its values, labels and looks, so no choice is stored here.
 */
import { Image } from "expo-image";
import { StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import { coverFor, PLAN_COVERS } from "../ui/art";
import { ChoiceStrip, chipLook } from "../ui/ChoiceStrip";
import { EmojiPicture } from "../ui/EmojiPicture";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, useTheme } from "../ui/theme";
import { currencySymbol } from "./amounts";
import { PLAN_EMOJIS } from "./planChoices";
import { offeredCurrencies } from "./planForm";

interface ChoiceProps {
  value: string;
  onChange: (value: string) => void;
}

/**
 * The border is there for every cover and merely turns transparent when not chosen, so choosing
 * one doesn't shift its neighbours.
 */
export function CoverStrip(choice: ChoiceProps) {
  return (
    <ChoiceStrip
      {...choice}
      values={PLAN_COVERS.map(({ id }) => id)}
      labelOf={(id) => t("{name} cover", { name: coverFor(id).name })}
      lookOf={(isChosen, { accent }) => [styles.cover, { borderColor: isChosen ? accent : "transparent" }]}
      draw={(id) => (
        <Image accessibilityLabel="" source={coverFor(id).source} contentFit="cover" style={styles.thumb} />
      )}
    />
  );
}

export function EmojiStrip(choice: ChoiceProps) {
  return (
    <ChoiceStrip
      {...choice}
      values={PLAN_EMOJIS}
      labelOf={(emoji) => emoji}
      lookOf={(isChosen, theme) => [chipLook(isChosen, theme), styles.emoji]}
      draw={(emoji) => <EmojiPicture emoji={emoji} size={22} />}
    />
  );
}

/**
 * `isFixed` reaches the strip through the spread of `choice`. The current value goes into
 * `offeredCurrencies`, so the list can depend on what the plan already uses.
 */
export function CurrencyStrip(choice: ChoiceProps & { isFixed: boolean }) {
  const { onAccent } = useTheme();
  return (
    <ChoiceStrip
      {...choice}
      values={offeredCurrencies(choice.value)}
      labelOf={currencyLabel}
      lookOf={(isChosen, theme) => [chipLook(isChosen, theme), isChosen && { backgroundColor: theme.accent }]}
      draw={(code, isChosen) => (
        <ThemedText style={[styles.label, isChosen && { color: onAccent }]}>{currencyLabel(code)}</ThemedText>
      )}
    />
  );
}

/**
 * A code that is its own symbol is written once: "€" with "EUR" gives "€ EUR", but "CHF" with
 * "CHF" gives just "CHF".
 */
function currencyLabel(code: string): string {
  const symbol = currencySymbol(code);
  return symbol === code ? code : `${symbol} ${code}`;
}

/**
 * A thumb of 88 by 54 with 2 of padding and 2.5 of border on each side comes to 97 by 63.
 */
const styles = StyleSheet.create({
  cover: { borderRadius: Radius.md, borderWidth: 2.5, padding: 2 },
  thumb: { borderRadius: Radius.sm, height: 54, width: 88 },
  emoji: { paddingHorizontal: 0, width: 44 },
  label: { fontFamily: Fonts.medium, fontSize: 15 },
});
