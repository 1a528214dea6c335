import { Text, View } from "react-native";
import { Fonts } from "./theme";

/** An emoji that is a picture, not part of a text: it has its own size, and the control around it the words. */
export function EmojiPicture({ emoji, size }: { emoji: string; size: number }) {
  return (
    <View aria-hidden importantForAccessibility="no-hide-descendants">
      <Text
        allowFontScaling={false}
        style={{ fontFamily: Fonts.emoji, fontSize: size, lineHeight: Math.round(size * 1.28) }}
      >
        {emoji}
      </Text>
    </View>
  );
}
