/*
 * Draws the bar of round call buttons and sizes them so that they share the length of the window.
 * `ControlBar` learns its direction from `SidewaysContext`, counts its children and the places
 * kept free for later ones, and asks `controlMetrics` for one size that suits them all. It hands
 * that size down through `MetricsContext`, from which each `Control` reads it, so callers pass no
 * sizes themselves. A control may therefore be wrapped in other components, as long as it is
 * rendered inside the bar.
 */
import { Children, createContext, type ReactNode, use } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { FadeInUp } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { FittingText } from "../../platform/FittingText";
import { Icon, type IconName } from "../../ui/Icon";
import { Glass } from "../../ui/layout";
import { PressableScale } from "../../ui/PressableScale";
import { TapPause } from "../../ui/TapPause";
import { Fonts, Radius, Shadow, Spacing } from "../../ui/theme";
import { CALL_SCHEME, useCallTheme } from "../callScheme";
import { type ControlMetrics, controlMetrics } from "./controlMetrics";
import { SidewaysContext } from "./sideways";

/**
 * The direction travels with the sizes, since it decides whether `cell` is a width or a height.
 */
interface BarMetrics extends ControlMetrics {
  vertical: boolean;
}

/**
 * The default applies to a `Control` outside of a bar: the largest size of a horizontal one.
 */
const MetricsContext = createContext<BarMetrics>({ cell: 60, button: 56, label: true, vertical: false });

/** What of the window lies beside the bar. */
const MARGINS_ACROSS = 48;
/**
 * For the height of a standing bar, as the one above is for the width of a lying one.
 */
const MARGINS_DOWN = 32;
/** For each control, however wide the window. */
const MOST_ROOM = 100;

interface ControlBarProps {
  /** How many more come before these in a moment. Theirs is the room already, or these would move under a finger. */
  expected?: number;
  children: ReactNode;
}

/**
 * The count sets the size, so a control that comes or goes can resize the others. `expected`
 * prevents that: the caller lowers it by one for each control that arrives, and the sum stays the
 * same.
 */
export function ControlBar({ expected = 0, children }: ControlBarProps) {
  const vertical = use(SidewaysContext);
  const { width, height } = useWindowDimensions();
  const insets = useSafeAreaInsets();
  // The length along the bar that is left for controls, without safe areas and margins.
  const length = vertical
    ? height - insets.top - insets.bottom - MARGINS_DOWN
    : width - insets.left - insets.right - MARGINS_ACROSS;
  // Null, undefined and booleans are dropped, so a control left out by a condition doesn't count
  // as a place. A fragment counts as one child, however many controls it holds.
  const controls = Children.toArray(children); // leaves out the absent ones
  // With 2 expected and 3 present there are 5 places. In a window 400 wide without insets, 352 / 5
  // gives 70, capped to a cell of 60 with a button of 56 and a label. With 8 places the share is
  // 44: the button shrinks to 40 and the label goes.
  const places = expected + controls.length;
  const metrics = { ...controlMetrics(places, length, vertical), vertical };
  // An empty place is fixed along the bar alone; across it the real controls set the size.
  const room = vertical ? { height: metrics.cell } : { width: metrics.cell };
  return (
    <Animated.View entering={FadeInUp.delay(120).springify().damping(16)} style={styles.place}>
      <Glass
        scheme={CALL_SCHEME}
        style={[styles.bar, vertical ? styles.column : [styles.row, { maxWidth: MOST_ROOM * places }]]}
      >
        {Array.from({ length: expected }, (_, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
          <View key={place} style={room} />
        ))}
        <MetricsContext value={metrics}>{controls}</MetricsContext>
      </Glass>
    </Animated.View>
  );
}

interface ControlProps {
  icon: IconName;
  label: string;
  onPress: () => void;
  /**
   * Fills the button white with a dark icon, and is told to screen readers as selected. `danger`
   * takes precedence over these colours.
   */
  active?: boolean;
  /** For a switch whose label stays the same: browsers don't say by themselves which one is active. */
  pressed?: boolean;
  /** Ends the call. */
  danger?: boolean;
  /**
   * Dims the button and stops its taps, but it keeps its place in the bar.
   */
  disabled?: boolean;
  /** Lets others hear or see this person: no tap that was meant for what stood there before may do that. */
  exposes?: boolean;
}

export function Control({
  icon,
  label,
  onPress,
  active = false,
  pressed,
  danger = false,
  disabled = false,
  exposes = false,
}: ControlProps) {
  const theme = useCallTheme();
  // `label` is renamed, because here that name already belongs to the text.
  const { cell, button, label: hasLabel, vertical } = use(MetricsContext);
  // False when there is no danger, which a style list ignores.
  const glow = danger && { ...Shadow.glow, shadowColor: theme.danger };
  // Danger is asked first, so a control that is both active and dangerous stays in the danger
  // colour.
  const fill = danger ? theme.danger : active ? "#FFFFFF" : "rgba(255,255,255,0.14)";
  // The button has the label for screen readers even where there is no room for words; the visible
  // text is hidden from them, so it isn't read twice.
  return (
    <View style={[styles.cell, vertical ? { height: cell } : { width: cell }]}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityState={{ selected: active, disabled }}
        aria-pressed={pressed}
        disabled={disabled}
        haptic={danger ? "medium" : "selection"}
        onPress={onPress}
        scaleTo={0.9}
        style={[
          styles.button,
          { width: button, height: button, borderRadius: button / 2, backgroundColor: fill },
          glow,
          disabled && styles.disabled,
        ]}
      >
        <Icon
          name={icon}
          size={Math.round(0.43 * button)}
          color={active && !danger ? "#0F1426" : "#FFFFFF"}
          style={danger && styles.hangUp}
        />
      </PressableScale>
      {hasLabel && (
        <FittingText
          aria-hidden
          minimumFontScale={0.7}
          maxFontSizeMultiplier={1.3}
          style={[styles.label, { width: cell }]}
        >
          {label}
        </FittingText>
      )}
      {exposes && <TapPause comesAlone />}
    </View>
  );
}

/**
 * The row fills the width up to the `maxWidth` set in the bar and spreads its cells evenly; the
 * column is as long as its content.
 */
const styles = StyleSheet.create({
  place: { alignItems: "center" },
  bar: {
    borderColor: "rgba(255,255,255,0.18)",
    borderRadius: Radius.xl,
    borderWidth: StyleSheet.hairlineWidth,
  },
  row: {
    alignItems: "flex-start",
    flexDirection: "row",
    justifyContent: "space-evenly",
    paddingHorizontal: Spacing.two,
    paddingVertical: Spacing.three,
    width: "100%",
  },
  column: { alignItems: "center", padding: Spacing.two },
  cell: { alignItems: "center", gap: 6, justifyContent: "center" },
  button: { alignItems: "center", justifyContent: "center" },
  disabled: { opacity: 0.55 },
  // The handset lies down.
  hangUp: { transform: [{ rotate: "135deg" }] },
  label: { color: "rgba(255,255,255,0.85)", fontFamily: Fonts.medium, fontSize: 12, textAlign: "center" },
});
