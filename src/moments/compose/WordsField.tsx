import { type ComponentRef, useRef } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { t } from "../../foundation/i18n";
import { WritingField } from "../../platform/WritingField";
import { Fonts, Spacing } from "../../ui/theme";
import { LARGEST_WORDS, momentTextSize } from "../backgrounds";

interface WordsFieldProps {
  value: string;
  onChangeText: (text: string) => void;
}

/** In the middle of the screen, as its readers will see it. */
export function WordsField({ value, onChangeText }: WordsFieldProps) {
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  const fontSize = momentTextSize(value);
  return (
    <View style={styles.middle}>
      <WritingField
        ref={field}
        autoFocus
        accessibilityLabel={t("Say something…")}
        placeholder={t("Say something…")}
        placeholderTextColor="rgba(255,255,255,0.7)"
        selectionColor="#FFFFFF"
        maxFontSizeMultiplier={LARGEST_WORDS}
        value={value}
        onChangeText={onChangeText}
        onKey={() => false}
        style={[styles.words, { fontSize, lineHeight: Math.round(fontSize * 1.3) }]}
      />
    </View>
  );
}

const BELOW_BAR = 96;

const styles = StyleSheet.create({
  middle: {
    alignItems: "center",
    flexGrow: 1,
    justifyContent: "center",
    paddingBottom: Spacing.four,
    paddingHorizontal: Spacing.four,
    paddingTop: BELOW_BAR,
  },
  words: {
    color: "#FFFFFF",
    fontFamily: Fonts.display,
    maxWidth: 640,
    padding: 0,
    textAlign: "center",
    width: "100%",
  },
});
