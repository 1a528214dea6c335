/*
 * Renders the emoji that can be pressed: a grid cell, where a tap picks and a long press asks for
 * skin tones, and the strip that offers those tones. Neither keeps state. The parent holds the
 * record it gets from onTones, shows ToneChoice for it, and removes the strip after a pick or on
 * close.
 */
import { memo } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { choiceProps } from "../choice";
import { EmojiPicture } from "../EmojiPicture";
import { IconButton } from "../IconButton";
import { Radius, useTheme } from "../theme";
import { type EmojiRecord, plainEmoji, TONES, withTone } from "./emojiData";
import { emojiName } from "./emojiNames";

/**
 * Width and height of a cell. The keyboard derives its columns and line offsets from it.
 */
export const EMOJI_CELL = 46;

interface EmojiButtonProps {
  record: EmojiRecord;
  isMarked: boolean;
  onPick: (emoji: string) => void;
  /** Holding a person or a hand offers its skin tones. */
  onTones: (record: EmojiRecord) => void;
}

/** Many at a time, so it does without the usual surface. */
export const EmojiButton = memo(function EmojiButton({
  record,
  isMarked,
  onPick,
  onTones,
}: EmojiButtonProps) {
  const theme = useTheme();
  // Without toneEnabled there is no long-press handler, so a long hold still picks on release;
  // with it, the hold opens the tones and the release picks nothing. The pressed background comes
  // last in the style and so covers the marked one.
  const { emoji, toneEnabled } = record;
  return (
    <Pressable
      {...choiceProps(isMarked)}
      accessibilityLabel={emojiName(record)}
      delayLongPress={300}
      onPress={() => onPick(emoji)}
      onLongPress={toneEnabled ? () => onTones(record) : undefined}
      style={({ pressed }) => [
        styles.cell,
        isMarked && { backgroundColor: theme.accentSoft },
        pressed && { backgroundColor: theme.surfaceRaised },
      ]}
    >
      <EmojiPicture emoji={emoji} size={30} />
    </Pressable>
  );
});

interface ToneChoiceProps {
  emoji: string;
  onPick: (emoji: string) => void;
  onClose: () => void;
}

export function ToneChoice({ emoji, onPick, onClose }: ToneChoiceProps) {
  const theme = useTheme();
  // Tones are put on the plain form, not on the emoji as given, which may carry one already. The
  // plain form comes first in the strip, so a tone can also be taken off.
  const plain = plainEmoji(emoji);
  return (
    <View style={[styles.tones, { backgroundColor: theme.surfaceRaised }]}>
      {[plain, ...TONES.map((tone) => withTone(plain, tone))].map((choice) => (
        <Pressable
          key={choice}
          accessibilityRole="button"
          accessibilityLabel={choice}
          onPress={() => onPick(choice)}
          style={styles.cell}
        >
          <EmojiPicture emoji={choice} size={30} />
        </Pressable>
      ))}
      <View style={styles.close}>
        <IconButton icon="close" variant="plain" accessibilityLabel={t("Close")} onPress={onClose} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  cell: {
    alignItems: "center",
    borderRadius: Radius.sm,
    height: EMOJI_CELL,
    justifyContent: "center",
    width: EMOJI_CELL,
  },
  close: { marginLeft: "auto" },
  tones: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    height: 50,
    paddingRight: 2,
  },
});
