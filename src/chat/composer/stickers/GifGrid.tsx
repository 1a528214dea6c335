/*
 * Lays GIF previews out in side by side columns and draws those within about one view height of
 * what is in sight. Each GIF first gets a fixed top and height from the proportions of its
 * preview, and the grid then filters these places by the scroll position. Nothing is measured on
 * screen, so the parent has to pass both the height of the view and how far it is scrolled.
 */
import { useMemo } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { t } from "../../../foundation/i18n";
import type { GifView } from "../../../model/media";
import { Picture } from "../../../platform/Picture";
import { gifColumns, gifSource } from "../../../stickers/gifs";
import { triggerHaptic } from "../../../ui/haptics";
import { useSheetWidth } from "../../../ui/Sheet";
import { TapPause } from "../../../ui/TapPause";
import { Radius, Spacing, useTheme } from "../../../ui/theme";

interface GifGridProps {
  gifs: readonly GifView[];
  /** Of what is in sight. */
  viewHeight: number;
  /** How far down the view is. */
  scrolled: number;
  onPick: (gif: GifView) => void;
}

const GAP = 6;

/** Two columns. Pictures that move are costly, so only those near the view exist. */
export function GifGrid({ gifs, viewHeight, scrolled, onPick }: GifGridProps) {
  // The margins and the gap come off before halving: a sheet 390 wide with margins of 16 gives
  // (390 - 32 - 6) / 2 = 176. Rounding down keeps both columns within the sheet.
  const width = Math.floor((useSheetWidth() - 2 * Spacing.three - GAP) / 2);
  const columns = useMemo(() => gifColumns(gifs).map((column) => placed(column, width)), [gifs, width]);
  // One view height of slack on either side: scrolled to 1000 in a view of 300, cells that touch
  // 700 to 1600 are drawn. The slack also covers scroll positions that arrive late.
  const from = scrolled - viewHeight;
  const to = scrolled + 2 * viewHeight;
  return (
    <View style={styles.columns}>
      {columns.map(({ cells, height }, side) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the left and the right one
        <View key={side} style={{ height, width }}>
          {cells
            .filter(({ top, height }) => top + height > from && top < to)
            .map(({ gif, ...place }) => (
              <GifCell key={gif.id} gif={gif} place={place} onPick={onPick} />
            ))}
        </View>
      ))}
      <TapPause order={gifs[0]?.id ?? ""} />
    </View>
  );
}

interface Place {
  top: number;
  height: number;
}

/**
 * Stacks one column from the top. At a width of 176 a preview of 200 by 100 becomes 88 high, so
 * the next cell starts at 94.
 */
function placed(column: readonly GifView[], width: number) {
  const cells: (Place & { gif: GifView })[] = [];
  let top = 0;
  for (const gif of column) {
    const height = (width * gif.preview.height) / gif.preview.width;
    cells.push({ gif, top, height });
    top += height + GAP;
  }
  // The gap after the last cell is counted too. The column takes this height whichever cells are
  // drawn, so the scroll length does not jump as they come and go.
  return { cells, height: top };
}

interface GifCellProps {
  gif: GifView;
  place: Place;
  onPick: (gif: GifView) => void;
}

function GifCell({ gif, place, onPick }: GifCellProps) {
  const theme = useTheme();
  const { id, title, preview } = gif;
  // The same source object is kept until the preview changes, though the grid draws anew while
  // scrolling.
  const source = useMemo(() => gifSource(preview), [preview]);
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={title ? t("Send the GIF {title}", { title }) : t("Send GIF")}
      onPress={() => {
        triggerHaptic("light");
        onPick(gif);
      }}
      style={({ pressed }) => [
        styles.cell,
        { backgroundColor: theme.surfaceRaised, opacity: pressed ? 0.7 : 1 },
        place,
      ]}
    >
      <Picture source={source} recyclingKey={id} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: "row", gap: GAP, paddingHorizontal: Spacing.three },
  cell: { borderRadius: Radius.sm, overflow: "hidden", position: "absolute", width: "100%" },
});
