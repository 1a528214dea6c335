import { type ComponentRef, type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useReduceMotion } from "./useReduceMotion";

interface SwipePagesProps {
  /** One for each page, which keeps it while others go. */
  keys: readonly string[];
  current: number;
  onTurn: (place: number) => void;
  /** Fingers on the page do something else for now. */
  isHeld?: boolean;
  /** Only for the page in sight and those beside it. */
  renderPage: (place: number) => ReactNode;
}

interface Size {
  width: number;
  height: number;
}

/** In ms. Then the pages lie still, whatever has moved them: a finger, a screen reader, a key. */
const AT_REST_MS = 100;

/** Pages side by side, each as large as the area. */
export function SwipePages(pager: SwipePagesProps) {
  const [page, setPage] = useState<Size | null>(null);
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => setPage({ width: layout.width, height: layout.height })}
      style={styles.area}
    >
      {page && page.width > 0 && <Pages {...pager} page={page} />}
    </View>
  );
}

function Pages({
  keys,
  current,
  onTurn,
  isHeld = false,
  renderPage,
  page,
}: SwipePagesProps & { page: Size }) {
  const { width } = page;
  const isMotionReduced = useReduceMotion();
  const pages = useRef<ComponentRef<typeof ScrollView>>(null);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** Where the pages lie, or glide to. */
  const shown = useRef(current);
  const [start] = useState({ x: current * width, y: 0 });

  const show = (animated: boolean) => {
    shown.current = current;
    pages.current?.scrollTo({ x: current * width, animated });
  };
  const follow = useEffectEvent(() => {
    if (shown.current !== current) show(!isMotionReduced);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page can be turned from outside
  useEffect(() => follow(), [current]);

  const settle = (offset: number) => {
    shown.current = Math.min(keys.length - 1, Math.max(0, Math.round(offset / width)));
    onTurn(shown.current);
  };
  return (
    <ScrollView
      ref={pages}
      horizontal
      pagingEnabled
      scrollEnabled={keys.length > 1 && !isHeld}
      showsHorizontalScrollIndicator={false}
      contentOffset={start}
      // Also when the phone is turned, and when a page goes.
      onContentSizeChange={() => show(false)}
      scrollEventThrottle={16}
      onScroll={({ nativeEvent }) => {
        const { x } = nativeEvent.contentOffset;
        clearTimeout(rest.current);
        rest.current = setTimeout(() => settle(x), AT_REST_MS);
      }}
    >
      {keys.map((key, place) => (
        <View key={key} style={page}>
          {Math.abs(place - current) <= 1 && renderPage(place)}
        </View>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({ area: { flex: 1, minHeight: 0 } });
