/*
 * Draws a card for a link with its host, title, description and a small picture, and opens the
 * link when pressed. The same card serves with or without a button to remove it, depending on
 * onDismiss. An attached picture is looked for in steps, from a local file through sealed data to
 * a blob on the service, and each step is tried when the one before has nothing. A plain image
 * address is used when there is no attachment.
 */
import { Image } from "expo-image";
import { useMemo, useState } from "react";
import { Linking, StyleSheet, Text, View } from "react-native";
import type { StoredAttachment } from "../db/contentMedia";
import { t } from "../foundation/i18n";
import { sealedMain, sealedThumb } from "../media-pipeline/sealedMedia";
import { liveLocalUri } from "../media-pipeline/staging";
import type { LinkPreview } from "../model/content";
import { cachePolicyFor } from "../platform/cachePolicyFor";
import { ROW_FOCUS } from "../platform/RowKeys";
import type { Color } from "../ui/colors";
import { IconButton } from "../ui/IconButton";
import { PressableScale } from "../ui/PressableScale";
import { TypeScale } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { useMediaSource } from "../ui/useMediaSource";
import { hostOf } from "./hostOf";
import { useOpened } from "./useOpened";

interface LinkPreviewCardProps {
  preview: Pick<LinkPreview, "url" | "title" | "description">;
  /**
   * Null and undefined are alike here: both let imageUrl take its place.
   */
  image?: StoredAttachment | null;
  /** Shown when there is no attachment. */
  imageUrl?: string | null;
  textColor: Color;
  secondaryColor: Color;
  background: Color;
  accent: Color;
  /**
   * With it the card gets its remove button, and the link no longer takes the ROW_FOCUS props
   * meant for rows of a list.
   */
  onDismiss?: () => void;
  onLongPress?: () => void;
}

/**
 * A fixed square, so the card's layout does not wait for the picture; contentFit "cover" crops
 * what does not fit.
 */
const IMAGE_SIZE = 64;

export function LinkPreviewCard({
  preview,
  image,
  imageUrl,
  onDismiss,
  onLongPress,
  ...look
}: LinkPreviewCardProps) {
  const theme = useTheme();
  const { url, title, description } = preview;
  // Lets through http and https in any letter case. A "tel:" or "file:" address draws no card, so
  // openURL below is not reached with one. The check stands after useTheme because hooks must run
  // in the same order on each draw.
  if (!/^https?:\/\//i.test(url)) return null;
  return (
    <View style={[styles.card, { backgroundColor: look.background, borderLeftColor: look.accent }]}>
      <PressableScale
        {...(!onDismiss && ROW_FOCUS)}
        accessibilityRole="link"
        accessibilityLabel={t("Link preview: {value}", { value: title || hostOf(url) })}
        delayLongPress={250}
        onLongPress={onLongPress}
        // Nothing on this device opens it.
        onPress={() => void Linking.openURL(url).catch(() => {})}
        scaleTo={1}
        style={styles.link}
      >
        {image ? (
          <AttachedPicture key={image.blobId} image={image} />
        ) : (
          imageUrl && <Picture source={{ uri: imageUrl }} />
        )}
        <View style={styles.words}>
          <Text numberOfLines={1} style={[styles.host, { color: look.secondaryColor }]}>
            {hostOf(url)}
          </Text>
          {title ? (
            <Text numberOfLines={2} style={[styles.title, { color: look.textColor }]}>
              {title}
            </Text>
          ) : null}
          {description ? (
            <Text numberOfLines={2} style={[TypeScale.small, { color: look.secondaryColor }]}>
              {description}
            </Text>
          ) : null}
        </View>
      </PressableScale>
      {onDismiss && (
        <IconButton
          icon="close-circle"
          variant="plain"
          size={36}
          iconSize={20}
          color={theme.textTertiary}
          accessibilityLabel={t("Remove link preview")}
          onPress={onDismiss}
        />
      )}
    </View>
  );
}

/** The sender's own file while there is one, else what was sealed, else what the service has. */
function AttachedPicture({ image }: { image: StoredAttachment }) {
  // Goes with one attachment: the key by blobId above gives another picture a fresh start with its
  // thumb.
  const [hasNoThumb, setHasNoThumb] = useState(false);
  // Worked out again when the image object changes, not on each draw.
  const local = useMemo(() => liveLocalUri(image.localThumbUri, image.localUri), [image]);
  const main = sealedMain(image);
  const thumb = hasNoThumb ? null : sealedThumb(image);
  const sealed = thumb ?? main;
  // While there is a local file, null goes in and nothing sealed is asked for.
  const opened = useOpened(local ? null : sealed);
  // Set while drawing, so React draws again at once with thumb null and sealed equal to main. It
  // cannot loop: if main fails as well, thumb is already null and the condition is false. Without
  // a main there is nothing to fall back on, and the flag stays as it is.
  if (opened.failed && thumb && main) setHasNoThumb(true);

  // Sealed media never asks for a blob here. Otherwise a thumbBlobId "t" gives blobId "t" with
  // thumb false; an undefined one gives the image's own blobId with thumb true; a null one gives
  // that same blobId with thumb false.
  const onService = sealed
    ? null
    : { blobId: image.thumbBlobId ?? image.blobId, thumb: image.thumbBlobId === undefined };
  // Until a source is found no picture is drawn, and the words have the whole width.
  const source = useMediaSource({ localUri: local ?? opened.uri, ...onService });
  return source ? <Picture source={source} /> : null;
}

function Picture({ source }: { source: { uri: string } }) {
  const theme = useTheme();
  return (
    <Image
      source={source}
      cachePolicy={cachePolicyFor(source)}
      contentFit="cover"
      transition={120}
      style={[styles.image, { backgroundColor: theme.surfaceRaised }]}
    />
  );
}

const styles = StyleSheet.create({
  card: {
    alignItems: "flex-start",
    borderLeftWidth: 3,
    borderRadius: Radius.sm,
    flexDirection: "row",
    overflow: "hidden",
  },
  link: { alignItems: "center", flex: 1, flexDirection: "row", gap: 10, minHeight: 44, padding: Spacing.two },
  image: { borderRadius: Radius.xs, height: IMAGE_SIZE, width: IMAGE_SIZE },
  words: { flex: 1, gap: 1, minWidth: 0 },
  host: {
    fontFamily: Fonts.medium,
    fontSize: 11,
    letterSpacing: 0.4,
    lineHeight: 15,
    textTransform: "uppercase",
  },
  title: { fontFamily: Fonts.semibold, fontSize: 14, lineHeight: 19 },
});
