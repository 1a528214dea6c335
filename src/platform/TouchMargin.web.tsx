import { View } from "react-native";
import type { TouchMarginProps } from "./contracts";

/** Browsers have no `hitSlop`: an unseen child that stands out on all sides takes the touches instead. */
export function TouchMargin({ size }: TouchMarginProps) {
  const { top, bottom, left, right } =
    typeof size === "number" ? { top: size, bottom: size, left: size, right: size } : size;
  return (
    <View
      style={{
        position: "absolute",
        top: -(top ?? 0),
        bottom: -(bottom ?? 0),
        left: -(left ?? 0),
        right: -(right ?? 0),
      }}
    />
  );
}
