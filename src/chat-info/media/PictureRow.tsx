/*
 * Draws one row of square thumbnails and works out the sizes that its list needs. A column's width
 * gives the side of a picture, and that side gives the height of the row. The list takes this
 * height as fixed, so the styles and the calculation have to agree. A press on a picture leads to
 * its media page.
 */
import { router } from "expo-router";
import { memo } from "react";
import { Pressable, StyleSheet, View, type ViewStyle } from "react-native";
import { AttachmentThumb } from "../../bubbles/media/AttachmentThumb";
import type { SharedMedia } from "../../db/sharedContent";
import { mediaWord } from "../../media-pipeline/viewOnce";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { DurationTag } from "../../ui/DurationTag";
import { useTheme } from "../../ui/theme";

interface PictureRowProps {
  items: SharedMedia[];
  /** Of each picture. */
  size: number;
}

/**
 * The list has to fill its rows by this number too, since the size of a picture is reckoned from
 * it.
 */
export const PICTURES_PER_ROW = 3;
const GAP = 2;

/** The size of a picture in a column of this width. */
export function pictureSize(width: number): number {
  // Three pictures have two gaps between them. A width of 390 leaves 386, so each gets 128, and
  // the row takes 388. Rounding up would make it wider than its column.
  return Math.floor((width - GAP * (PICTURES_PER_ROW - 1)) / PICTURES_PER_ROW);
}

export function pictureRowHeight(size: number): number {
  // The gap is the row's bottom padding: pictures of 128 make a row of 130. A change to that
  // padding has to be made here too.
  return size + GAP;
}

/** Photos and videos side by side. */
export const PictureRow = memo(function PictureRow({ items, size }: PictureRowProps) {
  const { backgroundSelected } = useTheme();
  // The size is set and not stretched, so a month's last row with one or two pictures leaves the
  // rest of its width empty.
  const look = { backgroundColor: backgroundSelected, height: size, width: size };
  return (
    <View style={styles.row}>
      {items.map((item, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row that is used again keeps its views
        <Cell key={place} item={item} look={look} />
      ))}
    </View>
  );
});

function Cell({ item: { attachment, kind }, look }: { item: SharedMedia; look: ViewStyle }) {
  const { blobId, mime, durationMs } = attachment;
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={mediaWord(kind)}
      onPress={() => router.navigate({ pathname: "/media/[blobId]", params: { blobId, kind, mime } })}
      style={look}
    >
      <AttachmentThumb attachment={attachment} />
      {kind === "video" && <DurationTag icon="play" ms={durationMs} />}
    </Pressable>
  );
}

const styles = StyleSheet.create({ row: { flexDirection: "row", gap: GAP, paddingBottom: GAP } });
