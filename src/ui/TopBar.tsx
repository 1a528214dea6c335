/*
 * Wraps its children in a glass strip that fades in from above when mounted and out again when
 * unmounted, so a caller shows or hides it just by rendering it or not.
 */
import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import { Glass } from "./layout";
import { useTheme } from "./theme";

interface TopBarProps {
  children: ReactNode;
  /**
   * Applied after the hairline border, so it can override that.
   */
  style?: StyleProp<ViewStyle>;
}

/** Comes and goes between the header of a chat and its messages. */
export function TopBar({ children, style }: TopBarProps) {
  const { border } = useTheme();
  return (
    <Animated.View entering={FadeInUp.duration(220)} exiting={FadeOutUp.duration(160)}>
      <Glass style={[{ borderBottomWidth: StyleSheet.hairlineWidth, borderColor: border }, style]}>
        {children}
      </Glass>
    </Animated.View>
  );
}
