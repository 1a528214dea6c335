import { LegendList, type LegendListRef } from "@legendapp/list/react-native";
import {
  type ComponentRef,
  type ReactElement,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { StyleSheet, View } from "react-native";
import type { MessageRow } from "../../bubbles/messageRow";
import { listKeyboard } from "../../platform/listKeyboard";
import { RowKeys, RowsEntry } from "../../platform/RowKeys";

export interface MessageListRef {
  /** `place`: 0 at the top of the view, 1 at its foot. */
  show(index: number, place: number, animated: boolean): Promise<void>;
  showNewest(animated: boolean): Promise<void>;
}

interface MessageListProps {
  /** Oldest first. */
  rows: readonly MessageRow[];
  /** Keep it the same function: with a new one every row is drawn again. */
  drawRow: (item: { item: MessageRow }) => ReactElement;
  footer?: ReactElement | null;
  /** Where the list opens. Without it, at its newest end. */
  openAt?: { index: number; place: number };
  /** The oldest row comes near; more than once for the same rows. */
  onOlder: () => void;
  /** Whether the rows end with the chat: then the list follows what comes. */
  hasNewest: boolean;
  /** A keyboard asks for the newest message. */
  onEndKey: () => void;
  /** How far the view is from the last row, in points: once it is drawn, then at most every 64 ms. */
  onDistance: (distance: number) => void;
  ref?: Ref<MessageListRef>;
}

/** A long way is jumped and only its end animated: an animation over rows not yet drawn shows blank screens. */
const GLIDE = 400;

/** Stays where the reader is, whatever comes above or below, and at the newest end follows what is new. */
export function MessageList({
  rows,
  drawRow,
  footer,
  openAt,
  onOlder,
  hasNewest,
  onEndKey,
  onDistance,
  ref,
}: MessageListProps) {
  const list = useRef<LegendListRef>(null);
  const frame = useRef<ComponentRef<typeof View>>(null);
  // What is out of sight can wait until the list has shown itself.
  const [isDrawn, setDrawn] = useState(false);
  const [keepsPlace, setKeepsPlace] = useState(true);

  const show = async (index: number, place: number, animated: boolean) => {
    const { start, end } = list.current?.getState() ?? {};
    if (start === undefined || end === undefined) return;
    if (index < start || index > end) {
      // For 300 ms after rows came in, the list would pull the view back to its old place.
      setKeepsPlace(false);
      await nextFrame();
      const viewOffset = !animated ? 0 : index < start ? -GLIDE : GLIDE;
      await list.current?.scrollToIndex({ index, viewPosition: place, viewOffset, animated: false });
      setKeepsPlace(true);
      await nextFrame();
      if (list.current?.getState().isNearStart) onOlder();
      if (!animated) return;
    }
    await list.current?.scrollToIndex({ index, viewPosition: place, animated });
  };

  const showNewest = async (animated: boolean) => {
    const state = list.current?.getState();
    if (animated && state && state.distanceFromEnd > 2 * state.scrollLength) {
      await list.current?.scrollToEnd({ animated: false, viewOffset: GLIDE });
    }
    await list.current?.scrollToEnd({ animated });
  };

  useImperativeHandle(ref, () => ({ show, showNewest }));

  const homeKey = useEffectEvent(() => void show(0, 0, false));
  const endKey = useEffectEvent(onEndKey);
  useEffect(
    () => listKeyboard.watchHomeEnd(frame.current, { onHome: () => homeKey(), onEnd: () => endKey() }),
    [],
  );

  return (
    <RowKeys style={styles.fill}>
      <RowsEntry at="end" />
      <View ref={frame} style={styles.fill}>
        <LegendList
          ref={list}
          style={styles.fill}
          data={rows}
          keyExtractor={idOf}
          getItemType={typeOf}
          renderItem={drawRow}
          recycleItems
          drawDistance={isDrawn ? 800 : 100}
          {...(openAt
            ? { initialScrollIndex: { index: openAt.index, viewPosition: openAt.place } }
            : { initialScrollAtEnd: true })}
          alignItemsAtEnd
          maintainScrollAtEnd={hasNewest}
          maintainScrollAtEndThreshold={0.2}
          maintainVisibleContentPosition={{ data: keepsPlace, size: true }}
          // While no place is kept, the view would stay at the top, where rows upon rows came in without end.
          onStartReached={keepsPlace ? onOlder : undefined}
          onStartReachedThreshold={0.4}
          onScroll={({ nativeEvent: { contentSize, layoutMeasurement, contentOffset } }) => {
            // It tells of its last way a moment later, when another list may have taken its place.
            if (list.current) onDistance(contentSize.height - layoutMeasurement.height - contentOffset.y);
          }}
          onReady={() => {
            requestAnimationFrame(() => setTimeout(setDrawn, 0, true));
            onDistance(list.current?.getState().distanceFromEnd ?? 0);
          }}
          scrollEventThrottle={64}
          {...listKeyboard.props}
          ListFooterComponent={footer}
          contentContainerStyle={styles.content}
        />
      </View>
    </RowKeys>
  );
}

const idOf = (row: MessageRow) => row.message.id;

/** A view is used again for rows of the same type only. */
const typeOf = ({ message }: MessageRow) => (message.deletedAt === null ? message.kind : "deleted");

const nextFrame = () => new Promise((done) => requestAnimationFrame(done));

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { paddingBottom: 8, paddingTop: 8 },
});
