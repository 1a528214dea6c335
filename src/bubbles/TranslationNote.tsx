/*
 * Shows a message's translation in one of two states: a progress line while it is being made, then
 * a caption above the translated text. In both states the end element is handed on to go with the
 * text, so that it need not take a line of its own.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { language, t } from "../foundation/i18n";
import { Fonts } from "../ui/theme";
import { languageName } from "../voice/languageName";
import type { Translation } from "../voice/messageExtras";
import type { BubbleLook } from "./bubbleLook";
import { useTextStyle } from "./useTextStyle";
import { Working } from "./voice/Working";

interface TranslationNoteProps {
  translation: Translation;
  look: BubbleLook;
  /** Goes on in the last line. */
  end: ReactNode;
}

/** Under the text that it was made of. */
export function TranslationNote({ translation, look, end }: TranslationNoteProps) {
  const textStyle = useTextStyle(look.text);
  // Must stay below useTextStyle: hooks have to run in the same order on each render, whether or
  // not the translation is finished.
  if (translation.working) return <Working label={t("Translating…")} color={look.meta} end={end} />;
  // Without a source language, or without a name for it, the caption falls back to plain
  // "Translated".
  const from = translation.from ? languageName(translation.from, language()) : null;
  return (
    <View style={[styles.note, { borderTopColor: look.meta }]}>
      <Text style={[styles.caption, { color: look.meta }]}>
        {from ? t("Translated from {language}", { language: from }) : t("Translated")}
      </Text>
      <Text selectable style={textStyle}>
        {translation.text}
        {end}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  note: { borderTopWidth: StyleSheet.hairlineWidth, gap: 2, marginTop: 6, paddingTop: 6 },
  caption: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 16 },
});
