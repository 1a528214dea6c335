import { type ComponentRef, useRef, useState } from "react";
import { type LayoutChangeEvent, ScrollView, StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { Album } from "../../media-pipeline/findAlbum";
import { mediaWord } from "../../media-pipeline/viewOnce";
import { useReduceMotion } from "../../ui/useReduceMotion";
import { BLACK } from "../ViewerHeader";
import { MediaPage } from "./MediaPage";
import { PageTurner } from "./PageTurner";

interface PagerProps {
  items: Album["items"];
  current: number;
  onTurn: (position: number) => void;
}

/** In ms. Then the pages lie still, whatever has moved them: a finger, a screen reader, a key. */
const AT_REST_MS = 100;

export function Pager({ items, current, onTurn }: PagerProps) {
  const [page, setPage] = useState<{ width: number; height: number } | null>(null);
  return (
    <View
      onLayout={({ nativeEvent: { layout } }: LayoutChangeEvent) =>
        setPage({ width: layout.width, height: layout.height })
      }
      style={styles.area}
    >
      {page && <Pages items={items} current={current} onTurn={onTurn} page={page} />}
    </View>
  );
}

function Pages({ items, current, onTurn, page }: PagerProps & { page: { width: number; height: number } }) {
  const { width } = page;
  const [isZoomed, setZoomed] = useState(false);
  const isMotionReduced = useReduceMotion();
  const pages = useRef<ComponentRef<typeof ScrollView>>(null);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [start] = useState({ x: current * width, y: 0 });

  const settle = (offset: number) => {
    onTurn(Math.min(items.length - 1, Math.max(0, Math.round(offset / width))));
  };
  const turnTo = (position: number) => {
    onTurn(position);
    pages.current?.scrollTo({ x: position * width, animated: !isMotionReduced });
  };

  return (
    <>
      <ScrollView
        ref={pages}
        horizontal
        pagingEnabled
        scrollEnabled={items.length > 1 && !isZoomed}
        showsHorizontalScrollIndicator={false}
        contentOffset={start}
        // Also when the phone is turned.
        onContentSizeChange={() => pages.current?.scrollTo({ x: current * width, animated: false })}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => {
          const { x } = nativeEvent.contentOffset;
          clearTimeout(rest.current);
          rest.current = setTimeout(() => settle(x), AT_REST_MS);
        }}
      >
        {items.map((item, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a message can hold the same file twice, and the pages stay
          <View key={position} style={page}>
            {Math.abs(position - current) <= 1 && (
              <MediaPage
                item={item}
                label={labelOf(item, position, items.length)}
                isCurrent={position === current}
                onZoomChange={setZoomed}
              />
            )}
          </View>
        ))}
      </ScrollView>
      <PageTurner
        onPrevious={isZoomed || current === 0 ? null : () => turnTo(current - 1)}
        onNext={isZoomed || current === items.length - 1 ? null : () => turnTo(current + 1)}
      />
    </>
  );
}

/** The pages beside the current one can be read aloud, too. */
function labelOf({ kind }: Album["items"][number], position: number, count: number): string {
  if (count === 1) return mediaWord(kind);
  const place = { index: position + 1, count };
  return kind === "video" ? t("Video {index} of {count}", place) : t("Photo {index} of {count}", place);
}

const styles = StyleSheet.create({ area: { backgroundColor: BLACK, flex: 1 } });
