/*
 * Draws the crop frame over a picture: four dark strips around it, then the border with lines at
 * the thirds and a bracket on each corner. It keeps no state; fractions come in with the props and
 * are turned into points on every render. It takes no touches, so they reach the area in which it
 * lies.
 */
import { StyleSheet, View, type ViewStyle } from "react-native";
import type { CropRect } from "../../media-pipeline/photoEdit";

interface CropOverlayProps {
  /**
   * In fractions of the picture, from its top left corner.
   */
  crop: CropRect;
  /** Of the picture as it is shown, in points. */
  width: number;
  height: number;
}

const MARK = 22;
const MARK_WIDTH = 3;
/**
 * Each has a border on two sides only, which makes an L. The negative offset of one line width
 * pushes it outwards, so that it goes around the corner of the frame.
 */
const MARKS: ViewStyle[] = [
  { left: -MARK_WIDTH, top: -MARK_WIDTH, borderLeftWidth: MARK_WIDTH, borderTopWidth: MARK_WIDTH },
  { right: -MARK_WIDTH, top: -MARK_WIDTH, borderRightWidth: MARK_WIDTH, borderTopWidth: MARK_WIDTH },
  { left: -MARK_WIDTH, bottom: -MARK_WIDTH, borderLeftWidth: MARK_WIDTH, borderBottomWidth: MARK_WIDTH },
  { right: -MARK_WIDTH, bottom: -MARK_WIDTH, borderRightWidth: MARK_WIDTH, borderBottomWidth: MARK_WIDTH },
];
/**
 * Each place gives one upright and one level line, four in all. The cast only satisfies the type
 * for percentages; the value stays as written.
 */
const THIRDS: ViewStyle[] = ["33.33%", "66.67%"].flatMap((place): ViewStyle[] => [
  { left: place as "33%", top: 0, bottom: 0, width: StyleSheet.hairlineWidth },
  { top: place as "33%", left: 0, right: 0, height: StyleSheet.hairlineWidth },
]);

/** Dims what will be cut away, and draws the frame around what stays. */
export function CropOverlay({ crop, width, height }: CropOverlayProps) {
  // In points: x 0.1 and w 0.5 on a width of 300 give left 30 and width 150.
  const frame = {
    left: crop.x * width,
    top: crop.y * height,
    width: crop.w * width,
    height: crop.h * height,
  };
  // Both are measured from the left and top of the picture, unlike `right` and `bottom` in a
  // style, which count from the opposite edge.
  const right = frame.left + frame.width;
  const bottom = frame.top + frame.height;
  // Top and bottom span the full width, and the sides only the height of the frame. They must not
  // overlap, since the colour is half transparent and would be darker where two lie on each other.
  const outside: ViewStyle[] = [
    { left: 0, right: 0, top: 0, height: frame.top },
    { left: 0, right: 0, top: bottom, bottom: 0 },
    { left: 0, top: frame.top, width: frame.left, height: frame.height },
    { left: right, top: frame.top, right: 0, height: frame.height },
  ];
  return (
    <View style={styles.overlay}>
      {outside.map((place, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: always the same four
        <View key={index} style={[styles.outside, place]} />
      ))}
      <View style={[styles.frame, frame]}>
        {THIRDS.map((place, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: always the same four
          <View key={index} style={[styles.third, place]} />
        ))}
        {MARKS.map((place, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: always the same four
          <View key={index} style={[styles.mark, place]} />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  overlay: { ...StyleSheet.absoluteFill, pointerEvents: "none" },
  outside: { backgroundColor: "rgba(0,0,0,0.55)", position: "absolute" },
  frame: { borderColor: "rgba(255,255,255,0.9)", borderWidth: 1, position: "absolute" },
  third: { backgroundColor: "rgba(255,255,255,0.35)", position: "absolute" },
  mark: { borderColor: "#FFFFFF", height: MARK, position: "absolute", width: MARK },
});
