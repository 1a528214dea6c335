/*
 * Takes one piece of text over a dimmed layer and reports it once. Return and loss of focus both
 * lead to end(), and a press beside the field gets there too, by dismissing the keyboard and so
 * blurring the field. Escape leads to cancel(). Both set the same ref, which keeps a later blur
 * from writing anything.
 */
import { useRef, useState } from "react";
import { Keyboard, Pressable, StyleSheet, TextInput, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { Color } from "../../ui/colors";
import { KeyboardSpacer } from "../../ui/keyboard";
import { Fonts, Spacing } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";

const LONGEST = 80;

interface TextEntryProps {
  color: Color;
  /** In one line; empty when there was nothing to write. */
  onWritten: (text: string) => void;
  onCancel: () => void;
}

/** Lies over the drawing editor while words for the photo are typed. */
export function TextEntry({ color, onWritten, onCancel }: TextEntryProps) {
  const [text, setText] = useState("");
  // The return key sends the text off and takes the focus away: that is one end, told twice.
  const hasEnded = useRef(false);
  const end = () => {
    if (hasEnded.current) return;
    hasEnded.current = true;
    // Line breaks and runs of spaces become one space: "  good \n day " is handed on as "good
    // day". Spaces alone end as "", which is still reported.
    onWritten(text.trim().replace(/\s+/g, " "));
  };
  const cancel = () => {
    // Set before onCancel, because the field may blur as it goes away, and end() would then write
    // the text that was just given up.
    hasEnded.current = true;
    onCancel();
  };
  return (
    <View style={styles.layer}>
      <Pressable aria-hidden tabIndex={-1} onPress={Keyboard.dismiss} style={StyleSheet.absoluteFill} />
      <View style={styles.middle}>
        <TextInput
          autoFocus
          multiline
          rows={4}
          submitBehavior="blurAndSubmit"
          blurOnSubmit
          accessibilityLabel={t("Text on the photo")}
          placeholder={t("Type something…")}
          placeholderTextColor="rgba(255,255,255,0.7)"
          selectionColor={OnBlack.ink}
          maxLength={LONGEST}
          value={text}
          onChangeText={setText}
          onKeyPress={({ nativeEvent }) => nativeEvent.key === "Escape" && cancel()}
          onSubmitEditing={end}
          onBlur={end}
          style={[styles.field, { color }]}
        />
      </View>
      <KeyboardSpacer />
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, backgroundColor: "rgba(0,0,0,0.6)", zIndex: 2 },
  middle: { flex: 1, justifyContent: "center", padding: Spacing.four, pointerEvents: "box-none" },
  field: { fontFamily: Fonts.bold, fontSize: 30, textAlign: "center" },
});
