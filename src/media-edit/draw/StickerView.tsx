import { useRef } from "react";
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { DragArea } from "../../platform/DragArea";
import { Fonts } from "../../ui/theme";
import { clampUnit, type DrawSticker } from "./drawing";

interface StickerViewProps {
  sticker: DrawSticker;
  /** The size of the photo as it is shown. */
  size: { width: number; height: number };
  /** With the new place of its middle. Without it, the sticker stays and touches go through it. */
  onMove?: (id: number, x: number, y: number) => void;
}

/** As fractions of the photo's width. */
const EMOJI_SIZE = 0.14;
const TEXT_SIZE = 0.075;
/** Of the photo, for each press of an arrow key. */
const STEP = 0.02;

export function StickerView({ sticker: { id, kind, value, color, x, y }, size, onMove }: StickerViewProps) {
  const start = useRef({ x, y });
  const fontSize = size.width * (kind === "emoji" ? EMOJI_SIZE : TEXT_SIZE);
  const lineHeight = fontSize * 1.2;
  const moveTo = (nextX: number, nextY: number) => onMove?.(id, clampUnit(nextX), clampUnit(nextY));
  return (
    <View
      style={[
        styles.line,
        {
          left: (x - 0.5) * size.width,
          top: y * size.height,
          width: size.width,
        },
      ]}
    >
      <DragArea
        accessible
        role="img"
        aria-label={value}
        accessibilityHint={onMove && t("Drag to move it")}
        onStart={() => {
          start.current = { x, y };
        }}
        onMove={(dx, dy) => moveTo(start.current.x + dx / size.width, start.current.y + dy / size.height)}
        onNudge={onMove && ((dx, dy) => moveTo(x + dx * STEP, y + dy * STEP))}
        style={[styles.sticker, { pointerEvents: onMove ? "auto" : "none" }]}
      >
        <Text
          allowFontScaling={false}
          style={[
            styles.value,
            { fontSize, lineHeight },
            kind === "text" && [
              styles.text,
              {
                color,
                textShadowOffset: { width: 0, height: fontSize * 0.04 },
                textShadowRadius: fontSize * 0.15,
              },
            ],
          ]}
        >
          {value}
        </Text>
      </DragArea>
    </View>
  );
}

const styles = StyleSheet.create({
  // As wide as the photo, where long texts break, and with its middle on its place.
  line: {
    alignItems: "center",
    pointerEvents: "box-none",
    position: "absolute",
    transform: [{ translateY: "-50%" }],
  },
  sticker: { paddingHorizontal: 4 },
  value: { includeFontPadding: false, textAlign: "center" },
  text: { fontFamily: Fonts.bold, textShadowColor: "rgba(0,0,0,0.55)" },
});
