import type { CSSProperties } from "react";
import { type SwitchProps, View } from "react-native";

const TRACK = { width: 48, height: 28 };
const THUMB = 20;
const GAP = (TRACK.height - THUMB) / 2;
/** Fingers need 44 points, so the control stands out over the track it is drawn as. */
const MARGIN = (44 - TRACK.height) / 2;

/** As the phone's. The one of react-native-web is small for fingers and takes other colours. */
export function Switch({
  value = false,
  disabled,
  onValueChange,
  trackColor,
  thumbColor,
  ios_backgroundColor: _,
  onChange: __,
  accessibilityLabel,
  "aria-label": label = accessibilityLabel,
  style,
  ...view
}: SwitchProps) {
  const color = value ? trackColor?.true : trackColor?.false;
  const isOff = disabled ?? false;
  return (
    <View {...view} style={[TRACK, isOff && { opacity: 0.5 }, style]}>
      <span aria-hidden style={{ ...styles.track, backgroundColor: String(color) }} />
      <span
        aria-hidden
        style={{
          ...styles.thumb,
          backgroundColor: String(thumbColor),
          transform: `translateX(${value ? TRACK.width - THUMB - 2 * GAP : 0}px)`,
        }}
      />
      <input
        type="checkbox"
        role="switch"
        aria-label={label}
        aria-checked={value}
        checked={value}
        disabled={isOff}
        onChange={(event) => onValueChange?.(event.target.checked)}
        style={{ ...styles.control, cursor: isOff ? "default" : "pointer" }}
      />
    </View>
  );
}

const styles = {
  track: {
    borderRadius: TRACK.height / 2,
    inset: 0,
    position: "absolute",
    transition: "background-color 160ms",
  },
  thumb: {
    borderRadius: THUMB / 2,
    boxShadow: "0 1px 3px rgba(15,20,38,0.25)",
    height: THUMB,
    left: GAP,
    position: "absolute",
    top: GAP,
    transition: "transform 160ms ease-out, background-color 160ms",
    width: THUMB,
  },
  control: {
    appearance: "none",
    borderRadius: TRACK.height / 2 + MARGIN,
    inset: `-${MARGIN}px 0`,
    margin: 0,
    outlineOffset: 2 - MARGIN,
    position: "absolute",
  },
} satisfies Record<string, CSSProperties>;
