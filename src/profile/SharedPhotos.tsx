/*
 * Draws a small grid of the images a chat holds, with a button that leads to all of its media. A
 * live query reads the chat's media again when the messages table changes; what it returns is
 * narrowed to images, cut to size and drawn as square tiles. A tap hands the blob id and type of a
 * picture to the viewer's route. Without images the heading goes too.
 */
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { AttachmentThumb } from "../bubbles/media/AttachmentThumb";
import { useDbQuery } from "../db/liveQuery";
import { mediaIn } from "../db/sharedContent";
import { t } from "../foundation/i18n";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";

/**
 * Limits the query, before other kinds are dropped, so fewer than nine images may be left.
 */
const MOST_MESSAGES = 12;
/**
 * Three full rows of three tiles.
 */
const MOST_PHOTOS = 9;

/** The newest photos of a chat. */
export function SharedPhotos({ chatId }: { chatId: string }) {
  const theme = useTheme();
  const media = useDbQuery((db) => mediaIn(db, chatId, MOST_MESSAGES), [chatId], ["messages"]);
  // Filtering comes before the cut, so that a video takes no tile from an image: four videos ahead
  // of nine images still leave nine tiles.
  const photos = media.filter(({ kind }) => kind === "image").slice(0, MOST_PHOTOS);
  if (photos.length === 0) return null;
  return (
    <View style={styles.section}>
      <View style={styles.head}>
        <ThemedText type="caption" secondary accessibilityRole="header">
          {t("SHARED PHOTOS")}
        </ThemedText>
        <PressableScale
          accessibilityRole="button"
          hitSlop={12}
          onPress={() => router.navigate({ pathname: "/chat/[id]/media", params: { id: chatId } })}
        >
          <ThemedText type="small" style={[styles.all, { color: theme.accent }]}>
            {t("See all")}
          </ThemedText>
        </PressableScale>
      </View>
      <View style={styles.grid}>
        {photos.map(({ messageId, place, attachment }) => (
          <PressableScale
            key={`${messageId} ${place}`} // the same photo may have been sent again
            accessibilityRole="button"
            accessibilityLabel={t("Photo")}
            onPress={() => {
              const { blobId, mime } = attachment;
              // The kind can be fixed here because the filter above let nothing but images
              // through.
              router.navigate({ pathname: "/media/[blobId]", params: { blobId, kind: "image", mime } });
            }}
            style={[styles.tile, { backgroundColor: theme.surface }]}
          >
            <AttachmentThumb attachment={attachment} />
          </PressableScale>
        ))}
      </View>
    </View>
  );
}

/**
 * Three tiles take 97.8% of the width, and the other 2.2% must hold two gaps of 3. That works from
 * a width of about 273; in a narrower grid the third tile would wrap.
 */
const styles = StyleSheet.create({
  section: { gap: Spacing.two },
  head: { flexDirection: "row", justifyContent: "space-between", paddingHorizontal: Spacing.one },
  all: { fontFamily: Fonts.semibold },
  grid: { borderRadius: Radius.lg, flexDirection: "row", flexWrap: "wrap", gap: 3, overflow: "hidden" },
  tile: { aspectRatio: 1, width: "32.6%" },
});
