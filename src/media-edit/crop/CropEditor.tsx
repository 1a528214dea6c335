/*
 * Lets a person choose which part of a photo to keep, and hands back only the frame; no picture is
 * written here. The frame is held as fractions of the picture as it is shown turned, so it means
 * the same at every screen size. A touch goes through `take`, which notes the part of the frame
 * that was hit, then `drag`, which works out a new frame from the one at the start of the touch,
 * and ends with that note being cleared. Steps and nudges reach the same `dragCrop` without a
 * touch.
 */
import { useRef, useState } from "react";
import { Image, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { t } from "../../foundation/i18n";
import {
  type CropHandle,
  type CropRect,
  centredCrop,
  containSize,
  dragCrop,
  FULL_CROP,
  handleAt,
  isFullCrop,
  squareRatio,
} from "../../media-pipeline/photoEdit";
import { DragArea } from "../../platform/DragArea";
import type { MadePicture } from "../../platform/fileContracts";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";
import { EditorFrame, OnBlack, TextButton } from "../EditorFrame";
import { CropOverlay } from "./CropOverlay";

interface CropEditorProps {
  /** As it was picked; it is shown turned clockwise by `rotation`, and the frame lies on that. */
  photo: MadePicture;
  /**
   * In degrees. The swap of width and height below only fits whole quarter turns.
   */
  rotation: number;
  /**
   * Null starts with the whole picture. It is read into state once, so a later change of it does
   * not move the frame.
   */
  initial: CropRect | null;
  onCancel: () => void;
  /** With null for the whole picture. */
  onDone: (crop: CropRect | null) => void;
}

/** Fingers still take a corner from here, in points. */
const REACH = 32;
/**
 * Points kept free on each side of the picture, so that corner marks which stick out of the frame
 * are not cut off by the stage.
 */
const MARGIN = 24;
/** Of what is done without a finger, as a fraction of the picture. */
const STEP = 0.05;

export function CropEditor({ photo, rotation, initial, onCancel, onDone }: CropEditorProps) {
  const theme = useTheme("dark");
  // `isWorkedOn` compares this by identity with what it started from, so an untouched frame must
  // stay the very same object, not an equal copy.
  const [crop, setCrop] = useState(initial ?? FULL_CROP);
  const [isSquare, setSquare] = useState(false);
  const window = useWindowDimensions();
  // A guess for the first render, until `onLayout` tells the real size of the stage.
  const [stage, setStage] = useState({ width: window.width, height: window.height * 0.6 });
  // The frame as it was when the touch began, and the part that was hit. A ref will do, as nothing
  // on screen depends on it.
  const gesture = useRef<{ handle: CropHandle; start: CropRect } | null>(null);

  // True for 90 and 270, where 90 % 180 leaves 90; false for 0 and 180. From here on, width and
  // height are those of the turned picture.
  const isOnItsSide = rotation % 180 !== 0;
  const [width, height] = isOnItsSide ? [photo.height, photo.width] : [photo.width, photo.height];
  // Equal fractions are not a square unless the picture is one: on 4000 by 3000, a square of full
  // height is 0.75 wide and 1 high.
  const square = squareRatio(width, height);
  const ratio = isSquare ? square : null;
  // A stage narrower than both margins, say 40 points, would leave 40 - 48 = -8. The floor of 1
  // keeps the size positive, as touches are divided by it later.
  const shown = containSize(
    width,
    height,
    Math.max(1, stage.width - 2 * MARGIN),
    Math.max(1, stage.height - 2 * MARGIN),
  );
  // The photo is laid out unturned and then rotated about its middle, so its sides swap back.
  // Shown as 300 by 400 on its side, it is laid out 400 by 300 at left -50 and top 50, and after
  // the turn it fills the 300 by 400 exactly.
  const [photoWidth, photoHeight] = isOnItsSide ? [shown.height, shown.width] : [shown.width, shown.height];

  const take = (x: number, y: number) => {
    // The same distance on the glass is a different fraction along each axis: 32 points are 0.1 of
    // a width of 320, but 0.16 of a height of 200.
    const reach = { x: REACH / shown.width, y: REACH / shown.height };
    const handle = handleAt(crop, x / shown.width, y / shown.height, reach);
    // If nothing was hit this becomes null, and `drag` ignores the rest of that touch.
    gesture.current = handle && { handle, start: crop };
  };
  const drag = (dx: number, dy: number) => {
    if (!gesture.current) return;
    const { handle, start } = gesture.current;
    // Reckoned from the frame at the start, because `dx` and `dy` count from there too. Adding
    // them to the current frame would count earlier movement again.
    setCrop(dragCrop(start, handle, dx / shown.width, dy / shown.height, ratio));
  };
  /** On every side. */
  const grow = (direction: number) => {
    // A negative direction shrinks. Two opposite corners move by 0.05 each, so a free frame with
    // room around it becomes 0.1 wider and higher.
    const step = direction * STEP;
    setCrop(dragCrop(dragCrop(crop, "tl", -step, -step, ratio), "br", step, step, ratio));
  };

  return (
    <EditorFrame
      label={t("Crop photo")}
      onBack={onCancel}
      isWorkedOn={crop !== (initial ?? FULL_CROP)}
      bar={
        <>
          <TextButton label={t("Cancel")} onPress={onCancel} />
          <TextButton
            label={t("Reset")}
            disabled={isFullCrop(crop) && !isSquare}
            onPress={() => {
              // `FULL_CROP` itself, so that an editor opened without a frame counts as untouched
              // again.
              setCrop(FULL_CROP);
              // Otherwise the next drag would still be held to the square.
              setSquare(false);
            }}
          />
          <TextButton
            label={t("Done")}
            color={theme.accent}
            onPress={() => onDone(isFullCrop(crop) ? null : crop)}
          />
        </>
      }
    >
      <View style={styles.stage} onLayout={({ nativeEvent }) => setStage(nativeEvent.layout)}>
        <DragArea
          accessible
          role="slider"
          aria-label={t("Crop frame")}
          accessibilityHint={t("Drag a corner to crop, or inside the frame to move it")}
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={Math.round(crop.w * 100)}
          aria-valuetext={t("{value}% wide, {value2}% high", {
            value: Math.round(crop.w * 100),
            value2: Math.round(crop.h * 100),
          })}
          onStart={take}
          onMove={drag}
          onEnd={() => {
            gesture.current = null;
          }}
          onStep={grow}
          onNudge={(x, y) => setCrop(dragCrop(crop, "move", x * STEP, y * STEP))}
          style={shown}
        >
          {/* On Android only views let touches through, and a turned picture would tell their place in its own way. */}
          <View
            style={[
              styles.photo,
              {
                height: photoHeight,
                left: (shown.width - photoWidth) / 2,
                top: (shown.height - photoHeight) / 2,
                transform: [{ rotate: `${rotation}deg` }],
                width: photoWidth,
              },
            ]}
          >
            <Image source={{ uri: photo.uri }} fadeDuration={0} style={StyleSheet.absoluteFill} />
          </View>
          <CropOverlay crop={crop} width={shown.width} height={shown.height} />
        </DragArea>
      </View>
      <View accessibilityRole="radiogroup" style={styles.shapes}>
        <Shape label={t("Free")} isChosen={!isSquare} onPress={() => setSquare(false)} />
        <Shape
          label={t("Square")}
          isChosen={isSquare}
          onPress={() => {
            setSquare(true);
            // Replaces the frame that was there, also when Square is pressed a second time. Free
            // only lifts the ratio and leaves the frame where it is.
            setCrop(centredCrop(square));
          }}
        />
      </View>
    </EditorFrame>
  );
}

function Shape({ label, isChosen, onPress }: { label: string; isChosen: boolean; onPress: () => void }) {
  const theme = useTheme("dark");
  return (
    <PressableScale
      accessibilityRole="radio"
      aria-checked={isChosen}
      haptic="selection"
      onPress={onPress}
      style={[styles.shape, { backgroundColor: isChosen ? theme.accent : OnBlack.button }]}
    >
      <Text style={[styles.shapeLabel, { color: isChosen ? theme.onAccent : OnBlack.ink }]}>{label}</Text>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  stage: { alignItems: "center", flex: 1, justifyContent: "center", minHeight: 0, overflow: "hidden" },
  photo: { pointerEvents: "none", position: "absolute" },
  shapes: { flexDirection: "row", gap: Spacing.two, justifyContent: "center", paddingTop: Spacing.two },
  shape: {
    alignItems: "center",
    borderRadius: Radius.pill,
    justifyContent: "center",
    minHeight: 44,
    paddingHorizontal: Spacing.three,
  },
  shapeLabel: { fontFamily: Fonts.semibold, fontSize: 15 },
});
