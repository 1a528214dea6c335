import { Image } from "expo-image";
import { type ImageStyle, type StyleProp, StyleSheet, View } from "react-native";
import type { StoredAttachment } from "../../media-pipeline/contentMedia";
import { Icon } from "../../ui/Icon";
import { useTheme } from "../../ui/theme";
import { cachePolicyFor } from "../cachePolicyFor";
import { useThumbSource } from "../useThumbSource";

interface AttachmentThumbProps {
  attachment: StoredAttachment;
  /** The file itself, where it moves. */
  whole?: boolean;
  /** What the picture belongs to. While that stays the same, a new picture takes the place of the old one unseen. */
  recyclingKey?: string;
  style?: StyleProp<ImageStyle>;
}

const FADE_MS = 120;

/** The picture of a photo or video, over all of its area. Until it is there, a sign says what it waits for. */
export function AttachmentThumb({
  attachment,
  whole,
  recyclingKey = attachment.blobId,
  style,
}: AttachmentThumbProps) {
  const theme = useTheme();
  const { source, failed } = useThumbSource(attachment, whole);
  if (!source) {
    return (
      <View style={[style, styles.waiting, { backgroundColor: theme.surface }]}>
        <Icon name={failed ? "image-outline" : "lock-closed"} size={18} color={theme.textTertiary} />
      </View>
    );
  }
  return (
    <Image
      source={source}
      recyclingKey={recyclingKey}
      cachePolicy={cachePolicyFor(source)}
      contentFit="cover"
      transition={FADE_MS}
      style={style}
    />
  );
}

const styles = StyleSheet.create({
  waiting: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
});
