/*
 * The rows of controls below the photo: emoji, colours and tools. None of them keeps state; each
 * shows what its props say and reports a press, and the editor that owns the mode, panel, colour
 * and pen size passes the new values back down. The colours and emoji come from the lists in
 * `drawing`, so a new entry there appears here without further work.
 */
import { ScrollView, StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { choiceProps } from "../../ui/choice";
import type { Color } from "../../ui/colors";
import { EmojiPicture } from "../../ui/EmojiPicture";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Spacing, useTheme } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";
import type { DrawMode, DrawPanel } from "./DrawEditor";
import { PEN_COLORS, QUICK_EMOJIS } from "./drawing";

/**
 * Taps are always passed on to the emoji, so one press is enough even while a keyboard is open.
 * The emoji itself is the key, so the list must not hold one twice.
 */
export function EmojiStrip({ onChoose }: { onChoose: (emoji: string) => void }) {
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      style={styles.strip}
      contentContainerStyle={styles.emojis}
    >
      {QUICK_EMOJIS.map((emoji) => (
        <PressableScale
          key={emoji}
          accessibilityRole="button"
          accessibilityLabel={emoji}
          haptic="selection"
          onPress={() => onChoose(emoji)}
          style={styles.tool}
        >
          <EmojiPicture emoji={emoji} size={28} />
        </PressableScale>
      ))}
    </ScrollView>
  );
}

export function ColorRow({ color, onChoose }: { color: Color; onChoose: (color: Color) => void }) {
  return (
    <View accessibilityRole="radiogroup" accessibilityLabel={t("Colour")} style={styles.row}>
      {PEN_COLORS.map((pen) => {
        // Compared by value, and the value is the key as well, so no two pens may share a colour.
        const isChosen = pen.color === color;
        return (
          <PressableScale
            key={pen.color}
            accessibilityRole="radio"
            accessibilityLabel={t(pen.name)}
            aria-checked={isChosen}
            haptic="selection"
            onPress={() => onChoose(pen.color)}
            style={styles.place}
          >
            <View
              style={[styles.swatch, { backgroundColor: pen.color }, isChosen ? styles.chosen : styles.other]}
            />
          </PressableScale>
        );
      })}
    </View>
  );
}

interface ToolRowProps {
  mode: DrawMode;
  /**
   * Text and emoji light up by this, Draw and Move by the mode. One of each can therefore be lit
   * at the same time.
   */
  panel: DrawPanel;
  color: Color;
  /** The place of the pen in `PEN_SIZES`. */
  penSize: number;
  onMode: (mode: DrawMode) => void;
  /**
   * Carries no value: the owner steps to the next size and starts again after the last.
   */
  onPenSize: () => void;
  onPanel: (panel: DrawPanel) => void;
}

/**
 * The emoji button closes its panel when pressed again, while the text button only ever asks to
 * open one.
 */
export function ToolRow({ mode, panel, color, penSize, onMode, onPenSize, onPanel }: ToolRowProps) {
  // In points: 6, 12 and 18 for the places 0, 1 and 2. It hints at the size in the current colour
  // and is not the width of the line on the photo. The spoken label counts from 1 instead.
  const dot = 6 + 6 * penSize;
  return (
    <View style={styles.row}>
      <ToolButton icon="brush" label={t("Draw")} on={mode === "pen"} onPress={() => onMode("pen")} />
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("Pen size {value}", { value: penSize + 1 })}
        haptic="selection"
        onPress={onPenSize}
        style={[styles.tool, { backgroundColor: OnBlack.button }]}
      >
        <View style={{ backgroundColor: color, borderRadius: dot / 2, height: dot, width: dot }} />
      </PressableScale>
      <ToolButton icon="text" label={t("Add text")} on={panel === "text"} onPress={() => onPanel("text")} />
      <ToolButton
        icon="happy-outline"
        label={t("Add emoji")}
        on={panel === "emoji"}
        onPress={() => onPanel(panel === "emoji" ? null : "emoji")}
      />
      <ToolButton
        icon="move"
        label={t("Move text and emoji")}
        on={mode === "move"}
        onPress={() => onMode("move")}
      />
    </View>
  );
}

interface ToolButtonProps {
  icon: IconName;
  label: string;
  on: boolean;
  onPress: () => void;
}

/**
 * `on` drives both the colours and what `choiceProps` adds, so what is seen and what is told to a
 * screen reader come from one value. The props after the spread win over any of the same name in
 * it.
 */
function ToolButton({ icon, label, on, onPress }: ToolButtonProps) {
  const theme = useTheme("dark");
  return (
    <PressableScale
      {...choiceProps(on)}
      accessibilityLabel={label}
      haptic="selection"
      onPress={onPress}
      scaleTo={0.9}
      style={[styles.tool, { backgroundColor: on ? theme.accent : OnBlack.button }]}
    >
      <Icon name={icon} size={22} color={on ? theme.onAccent : OnBlack.ink} />
    </PressableScale>
  );
}

/**
 * Smaller than the 44 points that can be pressed around it. Even the chosen one, scaled by 1.2 to
 * 31.2, stays within them.
 */
const SWATCH = 26;

/**
 * `strip` must not grow, or it would take height from the stage. `emojis` does grow, which centres
 * the row when it is narrower than the screen; when it is wider, it scrolls.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", justifyContent: "center", paddingTop: Spacing.two },
  strip: { flexGrow: 0 },
  emojis: { flexGrow: 1, justifyContent: "center", paddingHorizontal: Spacing.two },
  tool: {
    alignItems: "center",
    borderRadius: 22,
    height: 44,
    justifyContent: "center",
    marginHorizontal: Spacing.one,
    width: 44,
  },
  place: { alignItems: "center", height: 44, justifyContent: "center", width: 44 },
  swatch: { borderRadius: SWATCH / 2, height: SWATCH, width: SWATCH },
  chosen: { borderColor: "#FFFFFF", borderWidth: 2, transform: [{ scale: 1.2 }] },
  other: { borderColor: "rgba(255,255,255,0.35)", borderWidth: StyleSheet.hairlineWidth },
});
