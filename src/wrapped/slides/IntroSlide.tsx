/*
 * Opens the story with the chat's title, the year and the message total, which come in one after
 * another at 150, 250 and 450 ms. The total counts up from 0, above the date of the first message.
 */
import { StyleSheet } from "react-native";
import { t } from "../../foundation/i18n";
import { ILLUSTRATIONS } from "../../ui/art";
import { datePiece } from "../../ui/datePieces";
import { FloatingIllustration } from "../../ui/EmptyState";
import { Spacing } from "../../ui/theme";
import { CountUp, In } from "../motion";
import { Body, figureStyle, Kicker, Title } from "../words";
import { useWrappedYear } from "../wrappedYear";

/**
 * The 450 stands twice because `CountUp` keeps its own clock: given a shorter delay than the `In`
 * around it, it would begin counting before it can be seen.
 */
export function IntroSlide() {
  const { year, title, stats } = useWrappedYear();
  return (
    <>
      <FloatingIllustration source={ILLUSTRATIONS.wrapped} size={170} />
      <In delay={150} style={styles.lead}>
        <Kicker>{title}</Kicker>
      </In>
      <In delay={250}>
        <Title>{t("{year} Wrapped", { year })}</Title>
      </In>
      <In delay={450} style={styles.count}>
        <CountUp value={stats.total} delay={450} style={figureStyle} />
        <Body>{t("messages since {value}", { value: datePiece("dayAndMonth", stats.firstAt ?? 0) })}</Body>
      </In>
    </>
  );
}

const styles = StyleSheet.create({
  lead: { marginTop: Spacing.four },
  count: { marginTop: Spacing.three },
});
