/*
 * Lets the person set accent colour, message text size and, where the platform offers it, the app
 * icon. Accent and size are read from the preferences store and written straight back to it, so
 * the preview at the top follows each choice without any save step. The icon picker keeps its own
 * state and shares nothing with the rest.
 */
import { StyleSheet, View } from "react-native";
import { MESSAGE_TEXT, scaledText } from "../bubbles/bubbleStyle";
import { msg, t } from "../foundation/i18n";
import { TEXT_SCALES, usePrefsStore } from "../foundation/prefs";
import { isAccentName } from "../foundation/rules/accentNames";
import { appIcon } from "../platform/appIcon";
import { Gradient } from "../platform/Gradient";
import { AccentSwatches } from "../ui/AccentSwatches";
import { ACCENTS } from "../ui/accents";
import { Card } from "../ui/controls/Card";
import { Labelled } from "../ui/controls/Section";
import { Segmented } from "../ui/controls/Segmented";
import { ThemedText } from "../ui/Text";
import { bubbleInk, Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { AppIconPicker } from "./AppIconPicker";

/** In the order of `TEXT_SCALES`. */
const TEXT_SIZES = [msg("Small"), msg("Default"), msg("Large"), msg("Larger")];

export function AppearanceCard() {
  const { accent, textScale, set } = usePrefsStore();
  const theme = useTheme();
  // The stored accent is a name that may not be among the known ones; the check guards the lookup
  // in ACCENTS, and an unknown name leaves the label blank.
  const label = isAccentName(accent) ? ACCENTS[accent].label : "";
  // The size control knows only labels, so positions tie them to scales both ways: picking
  // "Large", at index 2, stores TEXT_SCALES[2], and the stored scale is found again by its index.
  // Adding or moving a size therefore means changing both lists alike.
  return (
    <Labelled label={t("APPEARANCE")}>
      <Card style={styles.card}>
        <Preview textScale={textScale} />
        <ThemedText type="small" secondary>
          {t("Accent colour · {label}", { label })}
        </ThemedText>
        <AccentSwatches value={accent} onChange={(name) => name && set({ accent: name })} />
        <ThemedText type="small" secondary>
          {t("Message text")}
        </ThemedText>
        <Segmented
          options={TEXT_SIZES.map((id) => ({ id, label: t(id) }))}
          value={TEXT_SIZES[TEXT_SCALES.indexOf(textScale)]}
          onChange={(id) => set({ textScale: TEXT_SCALES[TEXT_SIZES.indexOf(id)] })}
          style={[styles.sizes, { backgroundColor: theme.surfaceRaised }]}
        />
        {appIcon.isOffered && (
          <>
            <ThemedText type="small" secondary>
              {t("App icon")}
            </ThemedText>
            <AppIconPicker />
          </>
        )}
      </Card>
    </Labelled>
  );
}

/** Two messages as the chats show them. */
function Preview({ textScale }: { textScale: number }) {
  const theme = useTheme();
  // The scaled style comes last so that it wins over the base values in styles.text, which start
  // from the same MESSAGE_TEXT that the bubbles use.
  const text = [styles.text, scaledText(textScale)];
  return (
    <View style={[styles.preview, { backgroundColor: theme.background }]}>
      <View style={[styles.bubble, styles.incoming, { backgroundColor: theme.bubbleIn }]}>
        <ThemedText style={[text, { color: theme.bubbleInText }]}>{t("Tacos tonight? 🌮")}</ThemedText>
      </View>
      <Gradient colors={[theme.gradientStart, theme.gradientEnd]} style={[styles.bubble, styles.outgoing]}>
        <ThemedText style={[text, { color: bubbleInk(theme.gradientEnd).text }]}>
          {t("Always. 8 pm?")}
        </ThemedText>
      </Gradient>
    </View>
  );
}

/**
 * In sizes, the zero margin clears the control's own, and the negative horizontal one then widens
 * it by Spacing.two on each side, into the card's padding.
 */
const styles = StyleSheet.create({
  card: { gap: Spacing.three },
  preview: { borderRadius: Radius.md, gap: Spacing.two, padding: Spacing.three },
  bubble: { borderRadius: Radius.lg, overflow: "hidden", paddingHorizontal: 13, paddingVertical: 8 },
  incoming: { alignSelf: "flex-start" },
  outgoing: { alignSelf: "flex-end" },
  text: { ...MESSAGE_TEXT, fontFamily: Fonts.regular },
  sizes: { margin: 0, marginHorizontal: -Spacing.two },
});
