import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Svg, { Path } from "react-native-svg";
import { barsFor } from "../foundation/rules/voiceValues";
import type { Color } from "../ui/colors";

const BAR_WIDTH = 3;
const BAR_GAP = 2;
const SMALLEST = 3;

interface BarsProps {
  /** From 0 to 1, a bar each. */
  values: readonly number[];
  /** From 0 to 1. */
  progress: number;
  /** Bars still to be played are paler. */
  tint: Color;
  height?: number;
  gap?: number;
}

/** Two lines, however many bars there are: chats are full of them. */
export function WaveformBars({ values, progress, tint, height = 26, gap = BAR_GAP }: BarsProps) {
  const pitch = BAR_WIDTH + gap;
  const width = values.length * pitch - gap;
  const played = values.filter((_, index) => index / values.length < progress).length;
  const line = { fill: "none", strokeWidth: BAR_WIDTH, strokeLinecap: "round", stroke: tint } as const;
  return (
    <View style={styles.bars}>
      <Svg width={Math.max(0, width)} height={height}>
        <Path {...line} strokeOpacity={0.35} d={strokes(values, { height, pitch, from: played })} />
        <Path {...line} d={strokes(values, { height, pitch, to: played })} />
      </Svg>
    </View>
  );
}

/** From above to below around the middle. Round ends add half a bar's width on both sides. */
function strokes(
  values: readonly number[],
  {
    height,
    pitch,
    from = 0,
    to = values.length,
  }: { height: number; pitch: number; from?: number; to?: number },
): string {
  const parts: string[] = [];
  for (let index = from; index < to; index++) {
    const length = Math.max(SMALLEST, values[index] * height) - BAR_WIDTH;
    const x = index * pitch + BAR_WIDTH / 2;
    // Lines without any length are not drawn everywhere.
    parts.push(`M${x} ${(height - length) / 2}v${Math.max(0.01, length)}`);
  }
  return parts.join("");
}

interface FittedBarsProps extends BarsProps {
  /** While it is being recorded: new ones come in at the end. */
  latest?: boolean;
}

/** As many bars as there is room for. */
export function FittedBars({ values, latest = false, height = 20, ...bars }: FittedBarsProps) {
  const [width, setWidth] = useState(0);
  const count = Math.floor((width + BAR_GAP) / (BAR_WIDTH + BAR_GAP));
  return (
    <View
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      style={[styles.fitted, { height }]}
    >
      {count > 0 && (
        <WaveformBars
          {...bars}
          values={latest ? newest(values, count) : barsFor([...values], count)}
          height={height}
        />
      )}
    </View>
  );
}

function newest(values: readonly number[], count: number): number[] {
  const shown = values.slice(-count);
  return [...Array<number>(count - shown.length).fill(0), ...shown];
}

const styles = StyleSheet.create({
  bars: { pointerEvents: "none" },
  fitted: { flex: 1, minWidth: 0, overflow: "hidden" },
});
