/*
 * Draws a sticker from the first source that has one: known art found by pack and sticker, then a
 * photo that belongs to the message, then an emoji in large type. The emoji is worked out in
 * `StickerMessage` because the spoken label needs it even where a picture is shown. `isSticker`
 * has to be asked beforehand, as the component itself looks at neither kind nor deletion.
 */
import { Image } from "expo-image";
import { StyleSheet, Text, View } from "react-native";
import type { Message } from "../../db/messageQueries";
import { t } from "../../foundation/i18n";
import { photoStickerOf } from "../../stickers/chatStickers";
import { stickerFor } from "../../ui/art";
import { Fonts, Radius } from "../../ui/theme";
import { MessageSurface } from "../MessageSurface";
import { MetaPill } from "../MetaPill";
import type { MessageBubbleProps } from "../messageProps";
import { PhotoSticker } from "./PhotoSticker";

/** A sticker stands by itself, without a bubble. */
export function StickerMessage({ message }: { message: MessageBubbleProps }) {
  const { content } = message.row.message;
  // The emoji may be missing, empty or no string at all; each of these ends in the sparkles.
  const fallback = (typeof content.emoji === "string" && content.emoji) || "✨";
  // The pill stands beside the sticker's view, not in it: that view clips its content and is read
  // out as one image.
  return (
    <MessageSurface message={message}>
      <View
        accessible
        accessibilityRole="image"
        accessibilityLabel={t("Sticker {fallback}", { fallback })}
        style={styles.sticker}
      >
        <StickerPicture message={message.row.message} fallback={fallback} />
      </View>
      <MetaPill message={message} style={styles.meta} />
    </MessageSurface>
  );
}

export function isSticker({ kind, deletedAt, undecryptable }: Message): boolean {
  // Deleted stickers and those that couldn't be decrypted don't count, since they have no picture
  // to show.
  return kind === "sticker" && deletedAt === null && !undecryptable;
}

function StickerPicture({ message, fallback }: { message: Message; fallback: string }) {
  const { id, content } = message;
  const sticker = stickerFor(content.pack, content.sticker);
  if (sticker)
    return (
      <Image accessibilityLabel="" source={sticker.source} contentFit="contain" style={styles.picture} />
    );
  // Asked only when no known art was found, so the art wins if a message has both.
  const photo = photoStickerOf(message);
  if (photo) return <PhotoSticker attachment={photo} recyclingKey={id} />;
  // Of a pack that this version doesn't know.
  return (
    <Text allowFontScaling={false} numberOfLines={1} style={styles.emoji}>
      {fallback}
    </Text>
  );
}

const SIZE = 148;

const styles = StyleSheet.create({
  // Round corners for those that are a whole photo.
  sticker: {
    alignItems: "center",
    borderRadius: Radius.md,
    height: SIZE,
    justifyContent: "center",
    overflow: "hidden",
    width: SIZE,
  },
  picture: { height: "100%", width: "100%" },
  emoji: { fontFamily: Fonts.emoji, fontSize: 88, lineHeight: 104, textAlign: "center" },
  meta: { bottom: 2, position: "absolute", right: 2 },
});
