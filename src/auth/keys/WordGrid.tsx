/*
 * Draws the words of the phrase as numbered tiles, or dots in their place when hidden, and blocks
 * screen capture for as long as it is mounted.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { useScreenCaptureBlock } from "../../locks/capture";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";

interface WordGridProps {
  words: string[];
  hidden?: boolean;
}

/** The recovery phrase, numbered. While it is on screen, shown or hidden, nobody can take a picture of the screen. */
export function WordGrid({ words, hidden = false }: WordGridProps) {
  useScreenCaptureBlock();
  return (
    <View style={styles.grid}>
      {words.map((word, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a phrase may have the same word twice, and never changes
        <Word key={index} value={index + 1} word={word} isHidden={hidden} />
      ))}
    </View>
  );
}

/**
 * The tile is read out as one element through its label, and the texts inside are kept from screen
 * readers so nothing is said twice. When hidden, the label must leave the word out too, or it
 * would be spoken aloud.
 */
function Word({ value, word, isHidden }: { value: number; word: string; isHidden: boolean }) {
  const theme = useTheme();
  const label = isHidden ? t("Word {value}, hidden", { value }) : t("Word {value}: {word}", { value, word });
  return (
    <View
      accessible
      role="group"
      accessibilityLabel={label}
      style={[styles.tile, { backgroundColor: theme.surface, borderColor: theme.border }]}
    >
      <ThemedText aria-hidden tertiary selectable={false} style={styles.number}>
        {value}
      </ThemedText>
      <ThemedText aria-hidden type="bodyStrong" selectable={false}>
        {isHidden ? "•".repeat(Math.max(SHORTEST, word.length)) : word}
      </ThemedText>
    </View>
  );
}

/**
 * The fewest dots for a hidden word: one of three letters gets four, one of eight gets eight.
 */
const SHORTEST = 4;

const styles = StyleSheet.create({
  grid: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  tile: {
    alignItems: "center",
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    flexBasis: "45%",
    flexDirection: "row",
    flexGrow: 1,
    gap: Spacing.two,
    paddingHorizontal: Spacing.two + Spacing.one,
    paddingVertical: 10,
  },
  number: { fontSize: 14, minWidth: 18, textAlign: "right" },
});
