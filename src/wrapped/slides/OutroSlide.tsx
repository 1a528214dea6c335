/*
 * Closes the story with the year and a note on where the numbers come from. One `In` without a
 * delay holds it all, so the three parts come in together, as soon as the slide is up.
 */
import { StyleSheet } from "react-native";
import { t } from "../../foundation/i18n";
import { Spacing } from "../../ui/theme";
import { In } from "../motion";
import { Body, GiantEmoji, Title } from "../words";
import { useWrappedYear } from "../wrappedYear";

export function OutroSlide() {
  const { year } = useWrappedYear();
  return (
    <In style={styles.words}>
      <GiantEmoji emoji="✨" />
      <Title>{t("That was {year}", { year })}</Title>
      <Body>{t("Counted on this phone, from the messages it has. Nothing left it.")}</Body>
    </In>
  );
}

const styles = StyleSheet.create({ words: { gap: Spacing.two } });
