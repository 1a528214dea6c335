/*
 * Shows GIFs under a search field and fetches more as the end comes near. One GifPages object
 * belongs to the panel and holds the results and the loading and failure flags, which are read
 * through its store. Typing and scrolling call into that object, and its new state flows back into
 * the grid and the lines below it. A picked GIF goes straight to the parent.
 */
import { type ComponentRef, useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { t } from "../../../foundation/i18n";
import type { GifView } from "../../../model/media";
import { KEPT_TAPS } from "../../../platform/keptTaps";
import { GifPages } from "../../../stickers/GifPages";
import { SheetScroll } from "../../../ui/Sheet";
import { Spinner } from "../../../ui/Spinner";
import { ThemedText } from "../../../ui/Text";
import { Spacing } from "../../../ui/theme";
import { GifGrid } from "./GifGrid";
import type { TrayLook } from "./StickerList";
import { TraySearch } from "./TraySearch";

interface GifPanelProps extends TrayLook {
  /** Of the part that scrolls. */
  maxHeight: number;
  /**
   * Handed on to the grid as it is; the panel neither closes nor sends.
   */
  onPick: (gif: GifView) => void;
}

/** The next page is fetched when the end is this near, in points. */
const NEAR = 400;

export function GifPanel({ isLow, maxHeight, onPick }: GifPanelProps) {
  // Made by an initializer function, so there is one object for the life of the panel. One made on
  // each render would lose its pages and its search.
  const [pages] = useState(() => new GifPages());
  const { page, isLoading, hasFailed } = useStore(pages.state);
  const [typed, setTyped] = useState("");
  const [scrolled, setScrolled] = useState(0);
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null);
  // A first search runs before anything is typed. The cleanup stops the pages when the panel goes,
  // as it does on a switch to the other tab.
  useEffect(() => {
    pages.search("");
    return () => pages.stop();
  }, [pages]);

  // The list jumps to the top without animation, since the old position means nothing among new
  // results and could lie near the end, where more pages are fetched.
  const type = (text: string) => {
    setTyped(text);
    pages.search(text);
    scroller.current?.scrollTo({ y: 0, animated: false });
  };
  const search = <TraySearch label={t("Search GIPHY")} typed={typed} onType={type} />;
  const gifs = page?.gifs ?? [];
  // Trimmed for the message below only; the search gets the text as typed. Spaces alone therefore
  // show the wording without a query.
  const query = typed.trim();
  // A page of null means no answer has come yet, so nothing is claimed to be missing then, nor
  // while loading or after a failure.
  const hasNone = page !== null && gifs.length === 0 && !isLoading && !hasFailed;
  return (
    <View style={styles.panel}>
      {!isLow && search}
      <SheetScroll>
        <ScrollView
          ref={scroller}
          {...KEPT_TAPS}
          scrollEventThrottle={200}
          onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
            setScrolled(contentOffset.y);
            // What remains below the view: content 2000 high in a view of 400, scrolled to 1300,
            // leaves 300, which is under NEAR and asks for the next page.
            const left = contentSize.height - layoutMeasurement.height - contentOffset.y;
            if (left < NEAR) void pages.loadMore();
          }}
          style={[styles.scroll, { height: maxHeight }]}
        >
          {isLow && search}
          <GifGrid gifs={gifs} viewHeight={maxHeight} scrolled={scrolled} onPick={onPick} />
          {hasNone && (
            <ThemedText secondary style={styles.words}>
              {query ? t("No GIFs for “{query}”", { query }) : t("No GIFs right now")}
            </ThemedText>
          )}
          {hasFailed && (
            <ThemedText
              type="link"
              accessibilityRole="button"
              onPress={() => void pages.retry()}
              style={styles.words}
            >
              {t("Could not load GIFs. Tap to try again.")}
            </ThemedText>
          )}
          {isLoading && <Spinner style={styles.words} />}
          <ThemedText type="caption" tertiary style={styles.source}>
            {t("Powered by GIPHY")}
          </ThemedText>
        </ScrollView>
      </SheetScroll>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { flexShrink: 1 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  words: { padding: Spacing.three, textAlign: "center" },
  source: { paddingVertical: Spacing.two, textAlign: "center" },
});
