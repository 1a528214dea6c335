import { type ComponentRef, memo, type Ref } from "react";
import { Image, StyleSheet, View } from "react-native";
import Svg, { Path } from "react-native-svg";
import type { MadePicture } from "../../platform/fileContracts";
import { type Drawing, type DrawStroke, pathOf } from "./drawing";
import { StickerView } from "./StickerView";

interface DrawnPhotoProps {
  ref?: Ref<ComponentRef<typeof View>>;
  photo: MadePicture;
  drawing: Drawing;
  /** Still under the finger. */
  stroke?: DrawStroke | null;
  /** In points; the height follows. */
  width: number;
  onLoad?: () => void;
  onError?: () => void;
  /** Without it, touches go through the stickers. */
  onMoveSticker?: (id: number, x: number, y: number) => void;
}

/** A photo with what was drawn on it, which looks the same at every size. */
export function DrawnPhoto({
  ref,
  photo,
  drawing,
  stroke,
  width,
  onLoad,
  onError,
  onMoveSticker,
}: DrawnPhotoProps) {
  const size = { width, height: (width * photo.height) / photo.width };
  return (
    <View ref={ref} collapsable={false} aria-hidden={!onMoveSticker} style={[styles.photo, size]}>
      <Image
        source={{ uri: photo.uri }}
        fadeDuration={0}
        resizeMode="stretch" // to cover the area, browsers leave a line of some photos free
        onLoad={onLoad}
        onError={onError}
        style={[styles.layer, size]}
      />
      <Svg
        viewBox={`0 0 ${photo.width} ${photo.height}`}
        preserveAspectRatio="none"
        {...size}
        style={[styles.layer]}
      >
        <Strokes strokes={drawing.strokes} />
        {stroke && <Stroke stroke={stroke} />}
      </Svg>
      {drawing.stickers.map((sticker) => (
        <StickerView key={sticker.id} sticker={sticker} size={size} onMove={onMoveSticker} />
      ))}
    </View>
  );
}

/** A finger draws many times a second, and changes none of these. */
const Strokes = memo(function Strokes({ strokes }: { strokes: readonly DrawStroke[] }) {
  return strokes.map((stroke) => <Stroke key={stroke.id} stroke={stroke} />);
});

function Stroke({ stroke: { points, color, width } }: { stroke: DrawStroke }) {
  return (
    <Path
      d={pathOf(points)}
      fill="none"
      stroke={color}
      strokeLinecap="round"
      strokeLinejoin="round"
      strokeWidth={width}
    />
  );
}

const styles = StyleSheet.create({
  photo: { overflow: "hidden", pointerEvents: "box-none" },
  layer: { left: 0, pointerEvents: "none", position: "absolute", top: 0 },
});
