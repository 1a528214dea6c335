/*
 * Arranges header, body, controls, notice and a floating overlay in one window, and works out in
 * window coordinates where they lie. Header and controls report their layout through
 * `useMeasured`; those sizes, or estimates before the first layout, become `headerBottom` and
 * `controlsBox`, from which scrims, notice, toasts and overlay get their places. The shared value
 * `shown` runs between 0 and 1 and moves or fades header, controls and scrims together. Hiding
 * leaves header and controls mounted, so their measured sizes stay known. The space functions hold
 * the paddings, and `bodyBox` reuses one of them so that its numbers match the layout.
 */
import { LinearGradient } from "expo-linear-gradient";
import { type ReactNode, useEffect, useState } from "react";
import { type LayoutChangeEvent, StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, {
  FadeIn,
  FadeInDown,
  FadeOut,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { type EdgeInsets, useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../../foundation/i18n";
import { InertView } from "../../platform/InertView";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Durations, Spacing } from "../../ui/theme";
import { useToastsAbove } from "../../ui/useToastsAbove";
import { type Bounds, type Size, selfViewBounds } from "../self-view/selfViewGeometry";
import { Notice } from "./Notice";
import { ON_PICTURE } from "./StatusLine";
import { SidewaysContext } from "./sideways";

interface ChromeProps {
  title: string;
  /** A `StatusLine`. */
  status: ReactNode;
  badge?: ReactNode;
  /** Beside the status. */
  accessory?: ReactNode;
  controls: ReactNode;
  /** A picture that fills the window behind everything. */
  backdrop?: ReactNode;
  /** Gets the room in which the window with one's own picture may move. */
  overlay?: (bounds: Bounds) => ReactNode;
  /** Leaves the picture alone on the screen. */
  hidden?: boolean;
  /**
   * Null and an empty text both mean none. While there is one, the overlay's header edge lies
   * `NOTICE_HEIGHT` lower, unless the chrome is hidden.
   */
  notice?: string | null;
  /**
   * Without it the header has no button to minimize.
   */
  onMinimize?: () => void;
  /** Somebody touches header or controls. */
  onTouch?: () => void;
  children?: ReactNode;
}

/** Until they are measured. */
const HEADER_HEIGHT = 120;
/**
 * These two leave out the safe area, which is added where they are used. A measured length has it
 * already, since the paddings of the controls contain the insets.
 */
const CONTROLS_WIDTH = 96;
const CONTROLS_HEIGHT = 150;
/**
 * A fixed allowance: the notice itself is not measured.
 */
const NOTICE_HEIGHT = 40;

/**
 * Shared by hiding and showing, so both take equally long.
 */
const MOVE = { duration: 220 };
const MARGIN = Spacing.three;

/** The frame of everything that shows a call: who and how on top, the buttons below, or to the right of a wide window. */
export function Chrome({ backdrop, overlay, hidden = false, notice, onTouch, ...parts }: ChromeProps) {
  const { title, status, badge, accessory, controls, onMinimize, children } = parts;
  const { width, height } = useWindowDimensions();
  const insets = useSafeAreaInsets();
  // A square window counts as upright.
  const isSideways = width > height;
  const [headerHeight, measureHeader] = useMeasured("height");
  // The side that matters changes with the orientation: the column on the right takes width, the
  // bar at the foot takes height.
  const [controlsLength, measureControls] = useMeasured(isSideways ? "width" : "height");
  // The header starts at the top edge of the window, so its height is also the place of its lower
  // edge. The motion below is a transform and doesn't change what layout reports.
  const headerBottom = headerHeight ?? insets.top + HEADER_HEIGHT;
  // Edges in the window, not lengths: `right` and `bottom` are counted from the top left corner
  // too. Upright at 400 by 800 with a bottom inset of 20 and nothing measured yet, `top` is 800 -
  // (20 + 150) = 630.
  const controlsBox = isSideways
    ? {
        left: width - (controlsLength ?? insets.right + CONTROLS_WIDTH),
        top: 0,
        right: width,
        bottom: height,
      }
    : {
        left: 0,
        top: height - (controlsLength ?? insets.bottom + CONTROLS_HEIGHT),
        right: width,
        bottom: height,
      };

  // Upright this is the height of the controls, 170 in the example above. Sideways they stand at
  // the right and take nothing from the foot.
  useToastsAbove(isSideways ? 0 : height - controlsBox.top);

  // Starts at its final value, so that a chrome mounted hidden doesn't flash up first and one
  // mounted visible doesn't run this motion on top of its entering animation.
  const shown = useSharedValue(hidden ? 0 : 1);
  useEffect(() => {
    shown.value = withTiming(hidden ? 0 : 1, MOVE);
  }, [hidden, shown]);
  // Hidden, the header is transparent and 16 points higher; halfway, at 0.5, it is 8 points
  // higher.
  const headerMotion = useAnimatedStyle(() => ({
    opacity: shown.value,
    transform: [{ translateY: (shown.value - 1) * 16 }],
  }));
  // The controls leave towards the edge they stand at, by up to 24 points: to the right when
  // sideways, else downwards.
  const controlsMotion = useAnimatedStyle(() => {
    const away = (1 - shown.value) * 24;
    return { opacity: shown.value, transform: [isSideways ? { translateX: away } : { translateY: away }] };
  });

  // Used in the capture phase, which asks outer views before inner ones, so a touch is noticed
  // here even when a button then handles it. Returning true would take the touch away from that
  // button. Hidden parts have `pointerEvents` "none" and don't report touches.
  const touched = () => {
    onTouch?.();
    return false; // the button under the finger gets it
  };
  // Later siblings are drawn above earlier ones: backdrop, scrims, header with body and controls,
  // notice, overlay. The wrappers are "box-none", so a touch beside their children falls through
  // to what lies behind. With a backdrop the overlay gets the whole window as its area, without
  // one just the box of the body; header and controls are passed as null while hidden, as they no
  // longer take room.
  return (
    <SidewaysContext value={isSideways}>
      {backdrop ? <View style={StyleSheet.absoluteFill}>{backdrop}</View> : null}
      {backdrop ? <Scrims {...{ shown, headerBottom, controlsBox, isSideways }} /> : null}
      <View style={[styles.fill, isSideways && styles.row, styles.open]}>
        <View style={[styles.fill, styles.open]}>
          <Animated.View
            onLayout={measureHeader}
            onStartShouldSetResponderCapture={touched}
            style={[styles.header, headerMotion, { pointerEvents: hidden ? "none" : "box-none" }]}
          >
            {/* A view of its own: arriving and hiding would write over each other. */}
            <Animated.View entering={FadeInDown.duration(Durations.base)} style={styles.open}>
              <InertView isInert={hidden} style={[headerSpace(insets, isSideways), styles.open]}>
                <Header {...{ title, status, badge, accessory, onMinimize, isSideways, insets }} />
              </InertView>
            </Animated.View>
          </Animated.View>
          <View style={[styles.fill, styles.open, bodySpace(insets, isSideways)]}>{children}</View>
        </View>
        <Animated.View
          onLayout={measureControls}
          onStartShouldSetResponderCapture={touched}
          style={[
            isSideways && styles.column,
            controlsMotion,
            { pointerEvents: hidden ? "none" : "box-none" },
          ]}
        >
          <InertView isInert={hidden} style={[controlsSpace(insets, isSideways), styles.open]}>
            {controls}
          </InertView>
        </Animated.View>
      </View>
      {notice && !hidden ? (
        <Notice
          text={notice}
          style={
            isSideways
              ? { left: insets.left + MARGIN, top: headerBottom + Spacing.two }
              : { left: 0, right: 0, top: headerBottom + Spacing.two }
          }
        />
      ) : null}
      {overlay ? (
        <View style={[StyleSheet.absoluteFill, styles.open]}>
          {overlay(
            selfViewBounds({
              area: backdrop
                ? { left: 0, top: 0, right: width, bottom: height }
                : bodyBox({ width, height }, insets, headerBottom, controlsBox, isSideways),
              screen: { width, height },
              insets,
              headerBottom: hidden ? null : headerBottom + (notice ? NOTICE_HEIGHT : 0),
              controls: hidden ? null : controlsBox,
              landscape: isSideways,
              margin: MARGIN,
            }),
          )}
        </View>
      ) : null}
    </SidewaysContext>
  );
}

/**
 * The insets come along because the upright button to minimize is placed by hand.
 */
type HeaderProps = Pick<ChromeProps, "title" | "status" | "badge" | "accessory" | "onMinimize"> & {
  isSideways: boolean;
  insets: EdgeInsets;
};

/**
 * Two arrangements of the same parts. Upright they are stacked and centred; sideways, where height
 * is scarce, name, status and accessory share one line and the badge goes below it.
 */
function Header({ title, status, badge, accessory, onMinimize, isSideways, insets }: HeaderProps) {
  const name = (
    <ThemedText
      type={isSideways ? "subtitle" : "heading"}
      numberOfLines={1}
      accessibilityRole="header"
      style={[styles.title, isSideways && styles.shrinking, ON_PICTURE]}
    >
      {title}
    </ThemedText>
  );
  // Upright it is taken out of the flow, so the name stays centred with or without it. Padding of
  // the parent doesn't move an absolute child, hence the insets are added here. Sideways it is
  // simply the first item of the line.
  const minimize = onMinimize && (
    <MinimizeButton
      onPress={onMinimize}
      style={
        isSideways ? undefined : { position: "absolute", left: insets.left + MARGIN, top: insets.top + 10 }
      }
    />
  );
  // The name may shrink here, so that a long one is cut short instead of pushing the status out of
  // the line.
  if (isSideways) {
    return (
      <>
        <View style={[styles.line, styles.open]}>
          {minimize}
          {name}
          {status}
          {accessory}
        </View>
        {badge ? <View style={[styles.start, styles.open]}>{badge}</View> : null}
      </>
    );
  }
  // The button needs no place of its own in this stack; the side padding of `middle` keeps the
  // name from running under it.
  return (
    <>
      {minimize}
      <View style={[styles.middle, styles.open]}>
        {name}
        <View style={[styles.line, styles.open]}>
          {status}
          {accessory}
        </View>
      </View>
      {badge}
    </>
  );
}

/**
 * The circle measures 40 points, and `hitSlop` adds 8 at each side, so 56 by 56 points react to a
 * finger.
 */
function MinimizeButton({ onPress, style }: { onPress: () => void; style?: object }) {
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t("Minimize call")}
      haptic="selection"
      hitSlop={8}
      onPress={onPress}
      scaleTo={0.9}
      style={[styles.minimize, style]}
    >
      <Icon name="chevron-down" size={22} color="#FFFFFF" />
    </PressableScale>
  );
}

/**
 * `shown` is handed down as the shared value itself, not as a number, so the fade runs without
 * rendering again.
 */
interface ScrimsProps {
  shown: SharedValue<number>;
  headerBottom: number;
  controlsBox: Bounds;
  isSideways: boolean;
}

/** Keep white letters readable on whatever the camera sees. */
function Scrims({ shown, headerBottom, controlsBox, isSideways }: ScrimsProps) {
  // Sits on the inner view, while the outer one has the fades for arriving and leaving: on one
  // view both would set the opacity. The gradients reach 64 points past header and controls, so
  // that they run out softly instead of ending at their edge.
  const level = useAnimatedStyle(() => ({ opacity: shown.value }));
  return (
    <Animated.View
      entering={FadeIn.duration(Durations.slow)}
      exiting={FadeOut.duration(Durations.base)}
      style={[StyleSheet.absoluteFill, styles.untouchable]}
    >
      <Animated.View style={[styles.fill, level]}>
        <LinearGradient
          colors={["rgba(0,0,0,0.55)", "rgba(0,0,0,0)"]}
          style={[styles.scrim, { left: 0, right: 0, top: 0, height: headerBottom + 64 }]}
        />
        {isSideways ? (
          <LinearGradient
            colors={["rgba(0,0,0,0)", "rgba(0,0,0,0.5)"]}
            start={{ x: 0, y: 0.5 }}
            end={{ x: 1, y: 0.5 }}
            style={[styles.scrim, { left: controlsBox.left - 64, right: 0, top: 0, bottom: 0 }]}
          />
        ) : (
          <LinearGradient
            colors={["rgba(0,0,0,0)", "rgba(0,0,0,0.6)"]}
            style={[styles.scrim, { left: 0, right: 0, top: controlsBox.top - 64, bottom: 0 }]}
          />
        )}
      </Animated.View>
    </Animated.View>
  );
}

/** One side of a view. Null before the first layout. */
function useMeasured(side: keyof Size): [number | null, (event: LayoutChangeEvent) => void] {
  // Both sides are kept, whichever is asked for. After a turn of the window the other side of the
  // last layout is read until the next layout event arrives.
  const [size, setSize] = useState<Size | null>(null);
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    // Handing back the same object lets React skip the render when a layout event brings nothing
    // new. Before the first event `known` is null, the comparison fails, and the size is stored.
    setSize((known) =>
      known?.width === layout.width && known.height === layout.height
        ? known
        : { width: layout.width, height: layout.height },
    );
  };
  // Null means not measured. A measured 0 stays 0, and the callers' `??` doesn't replace it with
  // an estimate.
  return [size?.[side] ?? null, measure];
}

/**
 * Padding of the header, safe area included, so that its measured height reaches up to the
 * window's top edge.
 */
function headerSpace(insets: EdgeInsets, isSideways: boolean) {
  // The right inset is left out, because the column of controls stands between the header and that
  // edge.
  if (isSideways) {
    return {
      paddingLeft: insets.left + MARGIN,
      paddingRight: MARGIN,
      paddingTop: Math.max(insets.top, MARGIN),
    };
  }
  // Here inset and margin add up at the top, while sideways the larger of the two has to do, which
  // saves height.
  return {
    alignItems: "center" as const,
    gap: Spacing.one,
    paddingHorizontal: MARGIN,
    paddingTop: insets.top + MARGIN,
  };
}

/**
 * Used both for the real padding of the body and for the computed box in `bodyBox`; a padding set
 * elsewhere would make the two disagree. Upright nothing is needed at the foot, as the controls
 * below bring their own top margin and the bottom inset.
 */
function bodySpace(insets: EdgeInsets, isSideways: boolean) {
  return {
    paddingBottom: isSideways ? insets.bottom + MARGIN : 0,
    paddingLeft: insets.left + MARGIN,
    paddingRight: isSideways ? Spacing.two : insets.right + MARGIN,
    paddingTop: isSideways ? Spacing.two : Spacing.four,
  };
}

/**
 * Computes the inner box of the body from its neighbours instead of measuring it. With a
 * `headerBottom` of 140 and a top padding of, say, 24, it begins at 164. Sideways it ends at the
 * left edge of the controls and runs down to the foot of the window; upright it is as wide as the
 * window and ends above the controls.
 */
function bodyBox(
  { width, height }: Size,
  insets: EdgeInsets,
  headerBottom: number,
  controls: Bounds,
  isSideways: boolean,
): Bounds {
  const space = bodySpace(insets, isSideways);
  return {
    left: space.paddingLeft,
    top: headerBottom + space.paddingTop,
    right: (isSideways ? controls.left : width) - space.paddingRight,
    bottom: (isSideways ? height : controls.top) - space.paddingBottom,
  };
}

/**
 * The insets belong in here: the measured length of the controls must reach to the edge of the
 * window, or `controlsBox` would begin too far right or too low.
 */
function controlsSpace(insets: EdgeInsets, isSideways: boolean) {
  if (isSideways) {
    return {
      paddingBottom: insets.bottom + Spacing.two,
      paddingLeft: Spacing.two,
      paddingRight: insets.right + MARGIN,
      paddingTop: insets.top + Spacing.two,
    };
  }
  return {
    paddingBottom: insets.bottom + MARGIN,
    paddingLeft: insets.left + MARGIN,
    paddingRight: insets.right + MARGIN,
    paddingTop: MARGIN,
  };
}

/**
 * "box-none" lets touches pass through a container but not through its children; "none" shuts out
 * the children too, which suits the scrims.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  row: { flexDirection: "row" },
  column: { justifyContent: "center" },
  open: { pointerEvents: "box-none" },
  untouchable: { pointerEvents: "none" },
  header: { zIndex: 1 },
  line: { alignItems: "center", flexDirection: "row", gap: Spacing.two, maxWidth: "100%" },
  // Clear of the button on the left, and as much on the right.
  middle: { alignItems: "center", gap: Spacing.one, maxWidth: "100%", paddingHorizontal: 48 },
  start: { alignItems: "flex-start", marginTop: Spacing.one },
  title: { color: "#FFFFFF", textAlign: "center" },
  shrinking: { flexShrink: 1, textAlign: "left" },
  minimize: {
    alignItems: "center",
    backgroundColor: "rgba(255,255,255,0.14)",
    borderRadius: 20,
    height: 40,
    justifyContent: "center",
    width: 40,
  },
  scrim: { position: "absolute" },
});
