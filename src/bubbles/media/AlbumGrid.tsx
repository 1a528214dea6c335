/*
 * Draws the pictures of a message as one rounded box of tiles. The layout comes first: for a
 * single picture from its own size, for several from their number. Each tile then takes the
 * attachment at its own index, and its place as a share of the whole box. Presses go back up to
 * the parent: a tap hands over the attachment, while a long press only says that it happened.
 */
import { Pressable, StyleSheet, Text, View, type ViewStyle } from "react-native";
import type { StoredAttachment } from "../../db/contentMedia";
import { t } from "../../foundation/i18n";
import { type AlbumLayout, albumLayout } from "../../media-pipeline/albumLayout";
import { mediaKindOf } from "../../media-pipeline/findAlbum";
import { mediaWord } from "../../media-pipeline/viewOnce";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { DurationTag } from "../../ui/DurationTag";
import { PlayBadge } from "../../ui/PlayBadge";
import { Fonts, Radius, useTheme } from "../../ui/theme";
import { isByMouse } from "../MessageSurface";
import { LONG_PRESS_MS } from "../rowRules";
import { AttachmentThumb } from "./AttachmentThumb";
import { attachmentSize } from "./attachmentSize";
import { UploadBadge } from "./UploadBadge";

interface AlbumGridProps {
  /** Of the message. */
  id: string;
  /**
   * In the order of the tiles, and never empty: the layout reads the first one without asking.
   */
  attachments: readonly StoredAttachment[];
  /** For files that don't say what they are. */
  kind: "image" | "video";
  /**
   * The width the layout is worked out for. On screen the box may still shrink to its parent.
   */
  maxWidth: number;
  isUploading: boolean;
  isGif: boolean;
  /**
   * Gets the very object that came in `attachments`, so the caller can find its position with
   * `indexOf`.
   */
  onPress: (attachment: StoredAttachment) => void;
  /**
   * Not called for a long press by mouse, which counts as a tap.
   */
  onLongPress: () => void;
}

/** One photo or video in its own shape, or up to four of them side by side. */
export function AlbumGrid({ id, attachments, maxWidth, ...tile }: AlbumGridProps) {
  const theme = useTheme();
  const layout = layoutOf(attachments, maxWidth);
  // Only the last tile is given `more`; the others get 0, so the veil with the number is drawn
  // once.
  const { width, height, tiles, more } = layout;
  return (
    <View
      style={[
        styles.album,
        { aspectRatio: width / height, backgroundColor: theme.backgroundSelected, width },
      ]}
    >
      {tiles.map((place, index) => (
        <Tile
          // By its place: once it is uploaded, a file has another id and yet is the same picture.
          key={`${place.x}-${place.y}`}
          {...tile}
          recyclingKey={`${id}-${index}`}
          attachment={attachments[index]}
          index={index}
          count={attachments.length}
          more={index === tiles.length - 1 ? more : 0}
          isNarrow={place.width < 120}
          style={placeIn(layout, place)}
        />
      ))}
    </View>
  );
}

/**
 * With one attachment, its tile begins at 0, 0 and is as large as the box, so `placeIn` makes it
 * 100% wide and high.
 */
function layoutOf(attachments: readonly StoredAttachment[], maxWidth: number): AlbumLayout {
  if (attachments.length > 1) return albumLayout(attachments.length, maxWidth);
  const size = attachmentSize(attachments[0], maxWidth);
  return { ...size, tiles: [{ x: 0, y: 0, ...size }], more: 0 };
}

/** In parts of the whole, which is smaller than wanted on a very narrow screen. */
function placeIn({ width, height }: AlbumLayout, tile: AlbumLayout["tiles"][number]): ViewStyle {
  // A tile 120 wide at x 120, in a layout 240 wide, gets left 50% and width 50%. Should the box
  // shrink to 200, the tile is 100 wide and still meets its neighbour.
  return {
    height: `${(100 * tile.height) / height}%`,
    left: `${(100 * tile.x) / width}%`,
    top: `${(100 * tile.y) / height}%`,
    width: `${(100 * tile.width) / width}%`,
  };
}

interface TileProps extends Omit<AlbumGridProps, "id" | "attachments" | "maxWidth"> {
  attachment: StoredAttachment;
  recyclingKey: string;
  index: number;
  /**
   * Of all attachments, also those without a tile.
   */
  count: number;
  /** How many have no tile of their own. */
  more: number;
  /**
   * Judged by the width in the layout, before a small screen shrinks the box.
   */
  isNarrow: boolean;
  style: ViewStyle;
}

function Tile({
  attachment,
  recyclingKey,
  kind,
  isUploading,
  isGif,
  onPress,
  onLongPress,
  ...tile
}: TileProps) {
  const { count, more, isNarrow } = tile;
  const { blobId, durationMs, localUri, size } = attachment;
  // Asked for each attachment, as the message's `kind` only helps out where a file doesn't say.
  const isVideo = mediaKindOf(attachment, kind) === "video";
  // Matters only among several tiles: a lone video leaves the size to `PlayBadge`.
  const playSize = isNarrow ? 34 : 44;
  // Only a GIF that stands alone is shown as the whole file, which moves, and gets the tag. Among
  // others it is drawn and named like a photo.
  const isSingleGif = isGif && !isVideo && count === 1;
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={isSingleGif ? t("GIF") : labelOf(isVideo, tile)}
      delayLongPress={LONG_PRESS_MS}
      onPress={() => onPress(attachment)}
      onLongPress={(event) => (isByMouse(event) ? onPress(attachment) : onLongPress())}
      style={[styles.tile, tile.style]}
    >
      <AttachmentThumb attachment={attachment} whole={isSingleGif} recyclingKey={recyclingKey} />
      {isVideo && more === 0 && (
        <>
          <PlayBadge size={count === 1 ? undefined : playSize} />
          {durationMs ? <DurationTag ms={durationMs} /> : null}
        </>
      )}
      {isSingleGif && <GifTag />}
      {more > 0 && (
        <View style={styles.veil}>
          <Text allowFontScaling={false} style={styles.more}>{`+${more}`}</Text>
        </View>
      )}
      {isUploading && localUri && !size ? <UploadBadge id={blobId} /> : null}
    </Pressable>
  );
}

function GifTag() {
  return <Text style={styles.gif}>GIF</Text>;
}

/**
 * `index` counts from 0, people from 1: the last of four tiles for six photos has index 3 and
 * `more` 2, and reads "Photo 4 of 6, and 2 more".
 */
function labelOf(isVideo: boolean, { index, count, more }: Pick<TileProps, "index" | "count" | "more">) {
  if (count === 1) return mediaWord(isVideo ? "video" : "image");
  const place = { index: index + 1, count };
  const base = isVideo ? t("Video {index} of {count}", place) : t("Photo {index} of {count}", place);
  return more > 0 ? t("{base}, and {more} more", { base, more }) : base;
}

/**
 * The tiles are absolute and give the album no height; that follows from its width and
 * `aspectRatio`. The veil takes no touches, so the tile under it still gets the tap.
 */
const styles = StyleSheet.create({
  album: { borderRadius: Radius.md, maxWidth: "100%", overflow: "hidden" },
  tile: { overflow: "hidden", position: "absolute" },
  gif: {
    backgroundColor: "rgba(0,0,0,0.55)",
    borderRadius: 8,
    bottom: 6,
    color: "#FFFFFF",
    fontFamily: Fonts.semibold,
    fontSize: 11,
    left: 6,
    paddingHorizontal: 6,
    paddingVertical: 2,
    position: "absolute",
  },
  veil: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    backgroundColor: "rgba(10,14,26,0.55)",
    justifyContent: "center",
    pointerEvents: "none",
  },
  more: { color: "#FFFFFF", fontFamily: Fonts.semibold, fontSize: 24, letterSpacing: -0.3 },
});
