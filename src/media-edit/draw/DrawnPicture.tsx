import { type ComponentRef, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { msg } from "../../foundation/i18n";
import type { MadePicture } from "../../platform/fileContracts";
import { viewCamera } from "../../platform/viewCamera";
import { DrawnPhoto } from "./DrawnPhoto";
import { type Drawing, drawnSize } from "./drawing";

interface DrawnPictureProps {
  photo: MadePicture;
  drawing: Drawing;
  maxEdge: number;
  onMade: (picture: MadePicture) => void;
  onFailed: (error: unknown) => void;
}

/**
 * Makes one picture of a photo and what was drawn on it. For that it draws both once more, with every pixel of the
 * photo and not those of the screen: put it below something that covers it.
 */
export function DrawnPicture({ photo, drawing, maxEdge, onMade, onFailed }: DrawnPictureProps) {
  const view = useRef<ComponentRef<typeof View>>(null);
  const size = drawnSize(photo.width, photo.height, maxEdge);
  const take = () => viewCamera.take(view.current).then((uri) => onMade({ uri, ...size }), onFailed);
  return (
    <View aria-hidden style={styles.below}>
      <DrawnPhoto
        ref={view}
        photo={photo}
        drawing={drawing}
        width={size.width / viewCamera.pixelsPerPoint}
        onLoad={take}
        onError={() => onFailed(new Error(msg("This photo could not be opened.")))}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  below: { ...StyleSheet.absoluteFill, overflow: "hidden", pointerEvents: "none" },
});
