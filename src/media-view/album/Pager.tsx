/*
 * Lays out an album as pages to swipe, with PageTurner as the other way to turn them. It keeps no
 * position of its own: both ways call onTurn, and the parent hands back the new `current`. What it
 * does keep is whether the picture is zoomed, which holds the swiping and takes both handlers from
 * PageTurner.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { db } from "../../db/connection";
import { t } from "../../foundation/i18n";
import { type Album, itemNow } from "../../media-pipeline/findAlbum";
import { mediaWord } from "../../media-pipeline/viewOnce";
import { SwipePages } from "../../ui/SwipePages";
import { BLACK } from "../ViewerHeader";
import { MediaPage } from "./MediaPage";
import { PageTurner } from "./PageTurner";

interface PagerProps {
  album: Album;
  current: number;
  onTurn: (position: number) => void;
}

export function Pager({ album, current, onTurn }: PagerProps) {
  const { items } = album;
  // One flag is enough for all pages, as a photo gets the zoom handler only while its page is
  // active.
  const [isZoomed, setZoomed] = useState(false);
  // With a single item, position 0 is both first and last, so both handlers are null.
  return (
    <View style={styles.area}>
      <SwipePages
        // A message can hold the same file twice, and the pages stay.
        keys={items.map((_, position) => String(position))}
        current={current}
        onTurn={onTurn}
        isHeld={isZoomed}
        renderPage={(position) => (
          <MediaPage
            read={() => itemNow(db, album, position)}
            label={labelOf(items[position], position, items.length)}
            active={position === current}
            onZoomChange={setZoomed}
          />
        )}
      />
      <PageTurner
        onPrevious={isZoomed || current === 0 ? null : () => onTurn(current - 1)}
        onNext={isZoomed || current === items.length - 1 ? null : () => onTurn(current + 1)}
      />
    </View>
  );
}

/** The pages beside the current one can be read aloud, too. */
function labelOf({ kind }: Album["items"][number], position: number, count: number): string {
  // A lone photo needs no number. Position 0 among 3 photos reads "Photo 1 of 3".
  if (count === 1) return mediaWord(kind);
  const place = { index: position + 1, count };
  return kind === "video" ? t("Video {index} of {count}", place) : t("Photo {index} of {count}", place);
}

const styles = StyleSheet.create({ area: { backgroundColor: BLACK, flex: 1 } });
