/*
 * Puts the sticker list and the GIF panel into one bottom sheet, with tabs when GIFs are
 * available. Which tab is open is kept here, and each choice is passed up to the parent. The
 * window's height sets the GIF panel's height and tells both whether the search field must scroll
 * away.
 */
import { useEffect, useState } from "react";
import { StyleSheet, useWindowDimensions } from "react-native";
import { msg, t } from "../../../foundation/i18n";
import type { GifView } from "../../../model/media";
import { checkGifs, useGifsStore } from "../../../stickers/gifs";
import { prepareStickerMaker } from "../../../stickers/makeSticker";
import { Segmented } from "../../../ui/controls/Segmented";
import { BottomSheet } from "../../../ui/Sheet";
import { Spacing } from "../../../ui/theme";
import { GifPanel } from "./GifPanel";
import { StickerList, type StickerListProps } from "./StickerList";

interface StickerTrayProps extends StickerListProps {
  visible: boolean;
  onPickGif: (gif: GifView) => void;
  onClose: () => void;
}

/** In points: a phone lying on its side. */
const LOW = 480;
/**
 * Labels are only marked for translation here and translated on each render, since this list is
 * built once, when the module loads.
 */
const TABS = [
  { id: "stickers", label: msg("Stickers") },
  { id: "gifs", label: msg("GIFs") },
] as const;

type Tab = (typeof TABS)[number]["id"];

/** Everything that can be sent in place of words. It sends nothing itself. */
export function StickerTray({ visible, onPickGif, onClose, ...stickers }: StickerTrayProps) {
  const { height } = useWindowDimensions();
  const isLow = height < LOW;
  const [tab, setTab] = useState<Tab>("stickers");
  // Anything but true counts as no. If GIFs become unavailable while their tab is open, the
  // stickers show in its place.
  const hasGifs = useGifsStore(({ available }) => available === true);
  // Runs at each opening, not just the first, so the check for GIFs is repeated. Neither call
  // holds up the tray.
  useEffect(() => {
    if (!visible) return;
    prepareStickerMaker();
    void checkGifs();
  }, [visible]);
  return (
    <BottomSheet ownScroll visible={visible} title={t("Stickers")} onClose={onClose}>
      {hasGifs && (
        <Segmented
          options={TABS.map(({ id, label }) => ({ id, label: t(label) }))}
          value={tab}
          onChange={setTab}
          style={styles.tabs}
        />
      )}
      {hasGifs && tab === "gifs" ? (
        <GifPanel isLow={isLow} maxHeight={0.5 * height} onPick={onPickGif} />
      ) : (
        <StickerList isLow={isLow} {...stickers} />
      )}
    </BottomSheet>
  );
}

const styles = StyleSheet.create({ tabs: { marginBottom: Spacing.two, marginTop: Spacing.one } });
