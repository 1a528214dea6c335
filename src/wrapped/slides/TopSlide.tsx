/*
 * Quotes the year's top message with its sender, and below it, a moment later, how many reactions
 * it got. A message without text is described by its kind instead. Long texts are cut after six
 * lines.
 */
import { StyleSheet, Text } from "react-native";
import { t, tn } from "../../foundation/i18n";
import { Fonts, Spacing } from "../../ui/theme";
import { In } from "../motion";
import { Panel } from "../Panel";
import { Body, Kicker, SOFT_WHITE, Title, WHITE } from "../words";
import type { WrappedStats } from "../wrappedOf";
import { useWrappedYear } from "../wrappedYear";

export function TopSlide() {
  const { stats, nameOf } = useWrappedYear();
  const message = stats.topMessage;
  // `slideKeys` already leaves the slide out without a top message; the check also narrows the
  // type for the lines below. It has to stay after the hook, which must run on every render.
  if (!message) return null;
  const sender = `— ${nameOf(message.senderId)}`;
  return (
    <>
      <Kicker>{t("Message of the year")}</Kicker>
      <In delay={200} style={styles.place}>
        <Panel style={styles.quote}>
          <Text aria-hidden style={styles.mark}>
            “
          </Text>
          <Text numberOfLines={6} style={styles.text}>
            {message.text || wordsFor(message)}
          </Text>
          <Body style={styles.sender}>{sender}</Body>
        </Panel>
      </In>
      <In delay={450}>
        <Title>{tn(message.reactions, "1 reaction", "{count} reactions")}</Title>
      </In>
    </>
  );
}

/**
 * Asked through `||` and not `??`, so an empty text gets these words as well as a missing one.
 * Kinds other than image and sticker share the last wording, so a new kind needs no change here to
 * show something.
 */
function wordsFor({ kind }: NonNullable<WrappedStats["topMessage"]>): string {
  if (kind === "image") return t("📸 A photo");
  return kind === "sticker" ? t("✨ A sticker") : t("✨ Something special");
}

const styles = StyleSheet.create({
  place: { alignSelf: "stretch", marginVertical: Spacing.three },
  quote: { gap: Spacing.three, padding: Spacing.four, paddingTop: 0 },
  mark: {
    color: SOFT_WHITE,
    fontFamily: Fonts.display,
    fontSize: 72,
    height: 52,
    lineHeight: 84,
  },
  text: { color: WHITE, fontFamily: Fonts.semibold, fontSize: 22, letterSpacing: -0.3, lineHeight: 30 },
  sender: { color: SOFT_WHITE, textAlign: "left" },
});
