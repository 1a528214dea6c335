/*
 * Gives a tile its size, corners, entrance and touch behaviour, and leaves the drawing inside to
 * the children. The content is hidden from screen readers; a `Pressable` stretched over it carries
 * the label and takes taps and long presses. Pin and focus live in the store of the stage's
 * `view`: a press here calls `view`, and the outcome comes back through the store as `isPinned` or
 * `isFocused`. The pin chip is rendered last, so that it lies above the `Pressable` and gets its
 * own taps.
 */
import type { ReactNode } from "react";
import { type DimensionValue, Pressable, StyleSheet, Text, View } from "react-native";
import Animated, { FadeIn, FadeOut, ZoomIn } from "react-native-reanimated";
import { useStore } from "zustand";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Durations, Fonts, Radius, Spacing } from "../../ui/theme";
import { useCallTheme } from "../callScheme";
import { useStage } from "./StageContext";

/** In the grid, large in the speaker view, or small beside it. */
export type TileVariant = "cell" | "stage" | "thumb";

interface TileFrameProps {
  userId: string;
  name: string;
  /** For screen readers. */
  label: string;
  variant: TileVariant;
  maxWidth?: DimensionValue;
  /** Somebody else, and no screen. */
  canPin: boolean;
  children: ReactNode;
}

/**
 * Looked up by variant for the frame and again for the press surface, so that both have the same
 * corners.
 */
export const TILE_RADIUS = { cell: Radius.lg, stage: Radius.xl, thumb: Radius.md };
/**
 * `SpeakerView` takes the thickness of its strip from this: 117 high when the thumbs lie in a row,
 * 88 wide when they stand in a column.
 */
export const THUMB = { width: 88, height: 117 };

/**
 * Kept outside the component, so that a render doesn't build new animations. Cells and thumbs
 * spring up in size, while the stage only fades in.
 */
const ENTRIES = {
  cell: ZoomIn.springify().damping(14),
  stage: FadeIn.duration(Durations.base),
  thumb: ZoomIn.springify().damping(14),
};

/** The shape of every tile, and what a finger can do with it. */
export function TileFrame({ userId, name, label, variant, maxWidth, canPin, children }: TileFrameProps) {
  const theme = useCallTheme();
  const { view } = useStage();
  // This selector and the next return booleans, so a new pin or focus redraws only the tiles for
  // which the answer flips, not every tile that reads the store.
  const isPinned = useStore(view.store, ({ pinnedId }) => pinnedId === userId);
  // Focus counts only while the controls are shown: when they hide, the chip goes too, even if
  // `focusedId` still names this person.
  const isFocused = useStore(view.store, (state) => state.areControlsShown && state.focusedId === userId);
  const firstName = name.split(" ", 1)[0]!;
  const pinLabel = t(isPinned ? "Unpin {name}" : "Pin {name}", { name });
  const togglePin = () => view.togglePin(userId, firstName);
  // With `canPin`, a tap goes to `pressTile` and a hold of 350 ms to `holdTile`; screen readers
  // get the pin as a named action, since they needn't find the chip then. Without it, a tap
  // toggles the controls, and neither the hold nor the action is offered.
  return (
    <Animated.View
      entering={ENTRIES[variant]}
      exiting={FadeOut.duration(Durations.fast)}
      style={[
        styles.frame,
        variant === "thumb" ? THUMB : styles.growing,
        {
          backgroundColor: theme.surface,
          borderColor: theme.border,
          borderRadius: TILE_RADIUS[variant],
          maxWidth,
        },
      ]}
    >
      <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.content}>
        {children}
      </View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityActions={canPin ? [{ name: "pin", label: pinLabel }] : undefined}
        onAccessibilityAction={togglePin}
        delayLongPress={350}
        onPress={() => (canPin ? view.pressTile(userId) : view.toggleControls())}
        onLongPress={canPin ? () => view.holdTile(userId, firstName) : undefined}
        style={[StyleSheet.absoluteFill, { borderRadius: TILE_RADIUS[variant] }, styles.surface]}
      />
      {canPin && isFocused && (
        <Animated.View
          entering={FadeIn.duration(Durations.fast)}
          exiting={FadeOut.duration(Durations.fast)}
          style={styles.chipPlace}
        >
          <PressableScale
            accessibilityRole="button"
            accessibilityLabel={pinLabel}
            haptic="selection"
            hitSlop={7}
            onPress={togglePin}
            scaleTo={0.92}
            style={styles.chip}
          >
            <Icon name={isPinned ? "pin" : "pin-outline"} size={13} color="#0F1426" />
            <Text style={styles.chipText}>{t(isPinned ? "Unpin" : "Pin")}</Text>
          </PressableScale>
        </Animated.View>
      )}
    </Animated.View>
  );
}

/**
 * The frame clips its children to the rounded corners. It would cut off an outline drawn around
 * the press surface as well, so the negative `outlineOffset` moves that outline inside.
 */
const styles = StyleSheet.create({
  frame: { borderWidth: StyleSheet.hairlineWidth, overflow: "hidden" },
  growing: { flex: 1 },
  content: { flex: 1 },
  surface: { outlineOffset: -3 },
  chipPlace: { left: Spacing.two, position: "absolute", top: Spacing.two },
  chip: {
    alignItems: "center",
    backgroundColor: "#FFFFFF",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 5,
    height: 30,
    paddingHorizontal: 11,
  },
  chipText: { color: "#0F1426", fontFamily: Fonts.semibold, fontSize: 13 },
});
