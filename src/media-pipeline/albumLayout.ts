/*
 * Works out where the tiles of an album go, from the number of items and the width alone, and
 * words a label for what it holds. Photos' own proportions play no part.
 */
import { t, tn } from "../foundation/i18n";

interface Tile {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface AlbumLayout {
  width: number;
  height: number;
  tiles: Tile[];
  /** How many items have no tile. */
  more: number;
}

export function albumLayout(count: number, width: number, gap = 2): AlbumLayout {
  const half = (width - gap) / 2;
  // A count of 0 also gets the single tile.
  if (count < 2) {
    const height = Math.round(width * 0.75);
    return { width, height, tiles: [{ x: 0, y: 0, width, height }], more: 0 };
  }
  if (count === 2) {
    const height = Math.round(width * 0.66);
    const tiles = [0, half + gap].map((x) => ({ x, y: 0, width: half, height }));
    return { width, height, tiles, more: 0 };
  }
  if (count === 3) {
    const height = Math.round(width * 0.75);
    // At a width of 300 and a gap of 2, the large tile is 185 wide and the two stacked ones 113,
    // which adds up to 300 again. Their height is half of 225 less the gap, 111.5.
    const left = Math.round((width - gap) * 0.62);
    const small = { x: left + gap, width: width - gap - left, height: (height - gap) / 2 };
    const tiles = [
      { x: 0, y: 0, width: left, height },
      { ...small, y: 0 },
      { ...small, y: small.height + gap },
    ];
    return { width, height, tiles, more: 0 };
  }
  const places = [0, half + gap];
  // Row by row, so the items read from left to right. Four tiles are the most: with 7 items, more
  // is 3.
  const tiles = places.flatMap((y) => places.map((x) => ({ x, y, width: half, height: half })));
  return { width, height: width, tiles, more: count - tiles.length };
}

/** "3 photos", "1 video", "2 photos and 1 video". */
export function itemsLabel(photoCount: number, videoCount: number): string {
  const photos = tn(photoCount, "1 photo", "{count} photos");
  // Without videos the photo text is used even for a count of 0, so the label is never empty of a
  // number.
  if (videoCount === 0) return photos;
  const videos = tn(videoCount, "1 video", "{count} videos");
  return photoCount === 0 ? videos : t("{photos} and {videos}", { photos, videos });
}
